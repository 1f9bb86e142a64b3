import type { AddAttachmentResult, CopyAttachmentRequest } from '#shared/notes/requests'
import { type AttachmentServices, addAttachment } from './add-attachment'
import { findAttachment } from './find-attachment'

/** Copies an attachment to another note, which needs its own file: files are deleted with their note. */
export async function copyAttachment(
  { sessionId, source }: CopyAttachmentRequest,
  keeping: Omit<AttachmentServices, 'permits'>,
): Promise<AddAttachmentResult> {
  const found = findAttachment(keeping.stores.attachments, source)
  if (typeof found === 'string') return { ok: false, reason: 'source-missing' }
  const { fileName, mimeType, filePath: sourcePath } = found
  const request = { sessionId, fileName, mimeType, sourcePath }
  // Accept the path without a permit, because it comes from the application and not from a page.
  return addAttachment(request, { ...keeping, permits: { claim: path => path } })
}
