import type { AddAttachmentResult, CopyAttachmentRequest } from '#shared/notes/requests'
import { type AttachmentKeeping, addAttachment } from './add-attachment'
import { findAttachment } from './find-attachment'

/** Files go with their note: another one that shows them needs copies of its own. */
export async function copyAttachment(
  { sessionId, source }: CopyAttachmentRequest,
  keeping: Omit<AttachmentKeeping, 'permits'>,
): Promise<AddAttachmentResult> {
  const found = findAttachment(keeping.stores.attachments, source)
  if (typeof found === 'string') return { ok: false, reason: 'source-missing' }
  const { fileName, mimeType, filePath: sourcePath } = found
  const request = { sessionId, fileName, mimeType, sourcePath }
  // The path comes from the application itself.
  return addAttachment(request, { ...keeping, permits: { claim: path => path } })
}
