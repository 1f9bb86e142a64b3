import { existsSync } from 'node:fs'
import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'
import type { AttachmentsStore } from '../database/stores'

/** Finds an attachment that a page requests. Returns an error code if the page can't have it. */
export function findAttachment(
  attachments: Pick<AttachmentsStore, 'findById'>,
  { sessionId, attachmentId }: AttachmentRequest,
): NoteAttachment | string {
  const found = attachments.findById(attachmentId)
  if (!found) return 'not-found'
  if (found.sessionId !== sessionId) return 'mismatched-session'
  return existsSync(found.attachment.filePath) ? found.attachment : 'file-missing'
}
