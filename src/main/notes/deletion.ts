// Deletes notes and history entries with their files. Thousands of them take seconds, so they are deleted a
// few at a time, and a dictation can start in between.
import { setImmediate } from 'node:timers/promises'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { logError } from '../base/log'
import type { DatabaseStores, FallbackStores } from '../database'
import type { AttachmentsStore, NotesStore, SharedAttachment, StoredAttachment } from '../database/stores'

const DELETED_AT_ONCE = 5

export interface DeletedFiles {
  permanentDeleteNoteRecordingFile(sessionId: string): unknown
  permanentDeleteHistoryRecordingFile(sessionId: string): unknown
  removeNoteAttachmentsDir(sessionId: string): unknown
  moveNoteAttachmentFile(attachment: StoredAttachment, otherNoteId: string): string
}

/** Moves a note to the trash. Without a database there is no trash, and the note is permanently deleted. */
export async function deleteNote(
  stores: DatabaseStores | FallbackStores,
  files: DeletedFiles & { softDeleteNoteRecordingFile(sessionId: string): unknown },
  sessionId: string,
): Promise<void> {
  if (stores.kind === 'files') return deleteForGood(stores, files, sessionId)
  stores.notes.softDelete(sessionId)
  files.softDeleteNoteRecordingFile(sessionId)
}

export async function deleteForGood(
  { notes, attachments }: Pick<DatabaseStores | FallbackStores, 'notes' | 'attachments'>,
  files: DeletedFiles,
  sessionId: string,
): Promise<void> {
  handOver(attachments.listShared([sessionId]), attachments, files)
  await notes.remove(sessionId)
  deleteNoteFiles(files, sessionId)
}

/** Permanently deletes the notes and history entries that are in the trash now. */
export async function emptyTrash(stores: DatabaseStores, files: DeletedFiles): Promise<void> {
  const { notes, history } = stores
  await deleteTrashed(stores, files, { notes: notes.trashedIds(), history: history.trashedIds() })
}

/** Permanently deletes notes and history entries that aren't restored meanwhile. Returns their number. */
export async function deleteTrashed(
  { notes, history, attachments }: Pick<DatabaseStores, 'notes' | 'history' | 'attachments'>,
  files: DeletedFiles,
  trashed: { notes: string[]; history: string[] },
): Promise<{ notes: number; history: number }> {
  const demoRevision = currentDemoRevision()
  const deleted = { notes: 0, history: 0 }
  const shared = attachments.listShared(trashed.notes)
  const canGo = (sessionId: string) => {
    const ofNote = shared.filter(file => file.sessionId === sessionId)
    if (ofNote.length > 0 && notes.findById(sessionId)) return false
    try {
      handOver(ofNote, attachments, files)
      return true
    } catch (error) {
      logError('[nuv] a note stays in the trash: files that another one shows could not be moved', error)
      return false
    }
  }
  await inBatches(trashed.notes, demoRevision, portion => {
    const { sessionIds } = notes.emptyTrash(portion.filter(canGo))
    for (const sessionId of sessionIds) deleteNoteFiles(files, sessionId)
    deleted.notes += sessionIds.length
  })
  await inBatches(trashed.history, demoRevision, portion => {
    const { sessionIds } = history.emptyTrash(portion)
    for (const sessionId of sessionIds) files.permanentDeleteHistoryRecordingFile(sessionId)
    deleted.history += sessionIds.length
  })
  return deleted
}

/** Moves each shared attachment to another note that shows it, so that it isn't deleted with its own note. */
function handOver(shared: SharedAttachment[], attachments: AttachmentsStore, files: DeletedFiles): void {
  if (isDemoModeActive()) return
  for (const file of shared) attachments.handOver(file, files.moveNoteAttachmentFile(file, file.otherNoteId))
}

/** Deletes all notes for good, also those in the trash. */
export async function clearNotes(notes: NotesStore, files: DeletedFiles): Promise<void> {
  const demoRevision = currentDemoRevision()
  const sessionIds = await notes.storedIds()
  if (demoRevision !== currentDemoRevision()) return
  await notes.clear()
  await inBatches(sessionIds, demoRevision, portion => {
    for (const sessionId of portion) deleteNoteFiles(files, sessionId)
  })
}

function deleteNoteFiles(files: DeletedFiles, sessionId: string): void {
  files.permanentDeleteNoteRecordingFile(sessionId)
  files.removeNoteAttachmentsDir(sessionId)
}

/** Calls `step` with a few ids at a time. Stops when demo mode replaces the data, or ends. */
export async function inBatches(
  sessionIds: string[],
  demoRevision: number,
  step: (portion: string[]) => void,
): Promise<void> {
  for (let start = 0; start < sessionIds.length; start += DELETED_AT_ONCE) {
    if (demoRevision !== currentDemoRevision()) return
    step(sessionIds.slice(start, start + DELETED_AT_ONCE))
    await setImmediate()
  }
}
