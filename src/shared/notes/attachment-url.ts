// URLs under which pages show the attachments of notes.
import { lastPathSegment } from './attachment-rules'
import type { NoteAttachment } from './records'

/**
 * The pattern in `parseAttachmentUrl` repeats this scheme, so both have to change together.
 */
export const ATTACHMENT_SCHEME = 'nuv-note-attachment'

export interface AttachmentAddress {
  sessionId: string
  attachmentId: string
  /** Name of the stored file, which is the attachment's id with an extension. */
  fileName: string
}

export function buildAttachmentUrl(
  sessionId: string,
  { id, filePath, fileName }: Pick<NoteAttachment, 'id' | 'filePath' | 'fileName'>,
): string {
  const extension = fileName.match(/\.[^.]*$/)?.[0] ?? ''
  // An empty `filePath` falls back to the id: 'a1' with the file name 'Plan.pdf' gives 'a1.pdf'.
  const file = lastPathSegment(filePath) || id + extension
  return `${ATTACHMENT_SCHEME}://${encodeURIComponent(sessionId)}/${encodeURIComponent(file)}`
}

export function parseAttachmentUrl(address: string | null | undefined): AttachmentAddress | null {
  const parts = address?.match(/^nuv-note-attachment:\/\/([^/]+)\/([^?#]+)(?:[?#].*)?$/s)
  if (!parts) return null
  // `decodeURIComponent` throws on malformed escapes such as '%zz'; the address then gives null,
  // as one that doesn't match does.
  try {
    const [sessionId, fileName] = [decodeURIComponent(parts[1]!), decodeURIComponent(parts[2]!)]
    const attachmentId = fileName.replace(/\.[^.]*$/, '')
    // A name like '.png' leaves an empty id and gives null.
    return attachmentId ? { sessionId, attachmentId, fileName } : null
  } catch {
    return null
  }
}
