import { expect, test, vi } from 'vitest'
import { uploadNoteFile } from './upload-file'

function fakeApi() {
  const pieces: Uint8Array[] = []
  return {
    pieces,
    addNoteAttachment: vi.fn().mockResolvedValue({ ok: true }),
    beginAttachmentUpload: vi.fn().mockResolvedValue({ ok: true, sourcePath: '/upload' }),
    continueAttachmentUpload: vi.fn(async ({ bytes }) => pieces.push(bytes) > 0),
  }
}

const large = new File([Uint8Array.from({ length: 1_200_000 }, (_, index) => index % 251)], 'photo.png')

test('a large file is sent in pieces, and the next file waits for it', async () => {
  const api = fakeApi()
  const note = { sessionId: 'note' }
  const small = new File(['plan'], 'plan.txt', { type: 'text/plain' })
  await Promise.all([large, small].map(file => uploadNoteFile(api, { ...note, file })))
  expect(Buffer.concat(api.pieces).equals(Buffer.from(await large.arrayBuffer()))).toBe(true)
  expect(api.addNoteAttachment.mock.calls).toEqual([
    [{ ...note, fileName: 'photo.png', sourcePath: '/upload' }],
    [
      {
        ...note,
        fileName: 'plan.txt',
        mimeType: 'text/plain',
        sourceBuffer: new TextEncoder().encode('plan'),
      },
    ],
  ])
})

test('a file that the note refuses is not read, and a full disk ends the upload', async () => {
  const api = fakeApi()
  api.beginAttachmentUpload.mockResolvedValueOnce({ ok: false, reason: 'size-exceeded' })
  expect(await uploadNoteFile(api, { sessionId: 'note', file: large })).toEqual({
    ok: false,
    reason: 'size-exceeded',
  })
  expect(api.pieces).toEqual([])
  api.continueAttachmentUpload.mockResolvedValueOnce(false)
  expect(await uploadNoteFile(api, { sessionId: 'note', file: large })).toEqual({
    ok: false,
    reason: 'insert-failed',
  })
  expect(api.addNoteAttachment).not.toHaveBeenCalled()
})
