import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { AttachmentsStore } from '../database/stores'
import type { NoteAttachmentFiles } from './attachment-files'
import { inBatches } from './deletion'

export interface UnusedAttachments {
  attachments: Pick<AttachmentsStore, 'idsRemovedFromText' | 'findUnused' | 'hardDelete'>
  files: Pick<NoteAttachmentFiles, 'removeNoteAttachmentFile'>
}

/**
 * Deletes attachments that were removed from the text of their note before this start of the application.
 * Undo can restore those that are removed from now on, so this must be called before any page can change a
 * note. The times of removal aren't reliable enough to tell them apart, because clocks get corrected.
 */
export async function removeUnusedAttachments({ attachments, files }: UnusedAttachments): Promise<void> {
  if (isDemoModeActive()) return
  await inBatches(attachments.idsRemovedFromText(), currentDemoRevision(), portion => {
    for (const id of portion) {
      const unused = attachments.findUnused(id)
      // Delete the file first: after a crash in between, the next start still finds the record.
      if (unused && files.removeNoteAttachmentFile(unused.sessionId, unused.filePath)) {
        attachments.hardDelete(id)
      }
    }
  })
}
