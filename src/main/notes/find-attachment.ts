import { existsSync } from 'node:fs'
import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'
import type { AttachmentsStore } from '../database/stores'

/** The attachment with its file, or the code of what keeps a page from it. */
export function findAttachment(
  attachments: Pick<AttachmentsStore, 'findById'>,
  { sessionId, attachmentId }: AttachmentRequest,
): NoteAttachment | string {
  const found = attachments.findById(attachmentId)
  if (!found) return 'not-found'
  if (found.sessionId !== sessionId) return 'mismatched-session'
  return existsSync(found.attachment.filePath) ? found.attachment : 'file-missing'
}
