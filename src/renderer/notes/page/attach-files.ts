import type { Editor } from '@tiptap/core'
import type { Translate } from '#shared/i18n/translate'
import { lastPathSegment, mimeTypeOfFileName } from '#shared/notes/attachment-rules'
import type { PageApi } from '../../base/bridge/desktop-api'
import type { ToastControls } from '../../widgets/toasts'
import { attachmentFailureText, insertAttachment } from '../editor/insert-attachment'

interface AttachFilesRequest {
  api: Pick<PageApi, 'pickAttachmentFiles' | 'addNoteAttachment' | 'removeNoteAttachment'>
  editor: Editor
  sessionId: string
  toast: Pick<ToastControls, 'show'>
  t: Translate
}

/** Lets the user pick files, and inserts them at the cursor, one after the other. */
export async function attachFiles({ api, editor, sessionId, toast, t }: AttachFilesRequest): Promise<void> {
  const { canceled, filePaths } = await api.pickAttachmentFiles()
  if (canceled) return
  const reportFailure = (reason: string) =>
    toast.show(t(attachmentFailureText(reason)), { iconVariant: 'warn' })
  for (const sourcePath of filePaths) {
    const fileName = lastPathSegment(sourcePath) || 'attachment'
    const mimeType = mimeTypeOfFileName(fileName)
    const answer = await api
      .addNoteAttachment({ sessionId, sourcePath, fileName, mimeType })
      .catch(() => null)
    if (!answer?.ok) {
      reportFailure(answer?.reason ?? 'insert-failed')
    } else if (!editor.isDestroyed && editor.isEditable) {
      insertAttachment(editor, sessionId, answer.attachment)
    } else {
      // The note was closed or locked meanwhile: remove the file again, since nothing would link to it.
      reportFailure('insert-failed')
      await api.removeNoteAttachment({ sessionId, attachmentId: answer.attachment.id })
    }
  }
}
