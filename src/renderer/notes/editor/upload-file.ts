import { Mutex } from 'async-mutex'
import type { AddAttachmentResult } from '#shared/notes/requests'
import type { PageApi } from '../../base/bridge/desktop-api'

/** Large files are sent in pieces of this size, so that the page can render between two of them. */
const PIECE_BYTES = 512 * 1024

export type UploadApi = Pick<
  PageApi,
  'addNoteAttachment' | 'beginAttachmentUpload' | 'continueAttachmentUpload'
>

interface Upload {
  sessionId: string
  file: File
}

/** Uploads run one after the other: many at once would leave the page no time for anything else. */
const oneAtATime = new Mutex()

/** Adds a file to a note. A large file is sent in pieces, and not even read if the note refuses it. */
export function uploadNoteFile(api: UploadApi, upload: Upload): Promise<AddAttachmentResult> {
  return oneAtATime.runExclusive(() => send(api, upload))
}

async function send(api: UploadApi, { sessionId, file }: Upload): Promise<AddAttachmentResult> {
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
