import type { Editor } from '@tiptap/core'
import { expect, test, vi } from 'vitest'
import { attachFiles } from './attach-files'

test('a picked file is removed with a message when its note was locked during the upload', async () => {
  const editor = { isDestroyed: false, isEditable: true }
  const api = {
    pickAttachmentFiles: async () => ({ canceled: false, filePaths: ['/home/ada/film.mp4'] }),
    addNoteAttachment: async () => {
      editor.isEditable = false
      return { ok: true, attachment: { id: 'film' } } as never
    },
    removeNoteAttachment: vi.fn(),
  }
  const toast = { show: vi.fn() }
  await attachFiles({ api, editor: editor as Editor, sessionId: 'note', toast, t: text => text })
  expect(api.removeNoteAttachment).toHaveBeenCalledWith({ sessionId: 'note', attachmentId: 'film' })
  expect(toast.show).toHaveBeenCalledWith('插入附件失败', expect.anything())
})
