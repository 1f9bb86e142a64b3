import type { AddAttachmentResult } from '#shared/notes/requests'
import type { PageApi } from '../../base/bridge/desktop-api'

/** Small enough that the page draws on while one crosses. */
const PIECE_BYTES = 1024 * 1024

/** Adds a file to a note. A large one crosses in pieces, and only if the note takes it. */
export async function uploadNoteFile(
  api: Pick<PageApi, 'addNoteAttachment' | 'beginAttachmentUpload' | 'continueAttachmentUpload'>,
  { sessionId, file }: { sessionId: string; file: File },
): Promise<AddAttachmentResult> {
  const described = { fileName: file.name, ...(file.type && { mimeType: file.type }) }
  const read = async (start: number) =>
    new Uint8Array(await file.slice(start, start + PIECE_BYTES).arrayBuffer())
  if (file.size <= PIECE_BYTES) {
    return api.addNoteAttachment({ sessionId, ...described, sourceBuffer: await read(0) })
  }

  const upload = await api.beginAttachmentUpload({ ...described, sizeBytes: file.size })
  if (!upload.ok) return upload
  const { sourcePath } = upload
  for (let start = 0; start < file.size; start += PIECE_BYTES) {
    const isKept = await api.continueAttachmentUpload({ sourcePath, bytes: await read(start) })
    if (!isKept) return { ok: false, reason: 'insert-failed' }
  }
  return api.addNoteAttachment({ sessionId, ...described, sourcePath })
}
