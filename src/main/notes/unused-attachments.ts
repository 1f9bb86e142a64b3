import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { AttachmentsStore } from '../database/stores'
import type { NoteAttachmentFiles } from './attachment-files'
import { inPortions } from './deletion'

export interface UnusedAttachments {
  attachments: Pick<AttachmentsStore, 'takenOutIds' | 'findUnused' | 'hardDelete'>
  files: Pick<NoteAttachmentFiles, 'removeNoteAttachmentFile'>
}

/**
 * Who takes a picture out of a text can undo it for as long as the application runs, so its file stays till the next
 * start.
 */
export async function removeUnusedAttachments(
  { attachments, files }: UnusedAttachments,
  startedAt = new Date().toISOString(),
): Promise<void> {
  if (isDemoModeActive()) return
  await inPortions(attachments.takenOutIds(startedAt), currentDemoRevision(), portion => {
    for (const id of portion) {
      const unused = attachments.findUnused(id, startedAt)
      // The file goes first: after a crash in between, the record still leads here.
      if (unused && files.removeNoteAttachmentFile(unused.sessionId, unused.filePath)) {
        attachments.hardDelete(id)
      }
    }
  })
}
