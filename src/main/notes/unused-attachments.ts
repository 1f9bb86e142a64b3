import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { AttachmentsStore } from '../database/stores'
import type { NoteAttachmentFiles } from './attachment-files'
import { inPortions } from './deletion'

export interface UnusedAttachments {
  attachments: Pick<AttachmentsStore, 'takenOutIds' | 'findUnused' | 'hardDelete'>
  files: Pick<NoteAttachmentFiles, 'removeNoteAttachmentFile'>
}

/**
 * Deletes the files that were taken out of their texts before this start. An undo can bring back those that are taken out
 * from now on, so this runs before any page can change a note. Times wouldn't tell them apart: clocks get corrected.
 */
export async function removeUnusedAttachments({ attachments, files }: UnusedAttachments): Promise<void> {
  if (isDemoModeActive()) return
  await inPortions(attachments.takenOutIds(), currentDemoRevision(), portion => {
    for (const id of portion) {
      const unused = attachments.findUnused(id)
      // The file goes first: after a crash in between, the record still leads here.
      if (unused && files.removeNoteAttachmentFile(unused.sessionId, unused.filePath)) {
        attachments.hardDelete(id)
      }
    }
  })
}
