// Thousands of notes and their files take seconds to delete: they go a few at a time, so that a dictation can begin in
// between.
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
  moveNoteAttachmentFile(attachment: StoredAttachment, heirId: string): string
}

/** Moves a note into the trash. Without a database there is none, and it is deleted for good. */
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

/** Deletes for good what lies in the trash now, notes and history entries. */
export async function emptyTrash(stores: DatabaseStores, files: DeletedFiles): Promise<void> {
  const { notes, history } = stores
  await deleteTrashed(stores, files, { notes: notes.trashedIds(), history: history.trashedIds() })
}

/** Deletes these notes and history entries for good, but for what leaves the trash meanwhile. Says how many went. */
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
      logError('[nuv] a note stays in the trash, since another one shows its files', error)
      return false
    }
  }
  await inPortions(trashed.notes, demoRevision, portion => {
    const { sessionIds } = notes.emptyTrash(portion.filter(canGo))
    for (const sessionId of sessionIds) deleteNoteFiles(files, sessionId)
    deleted.notes += sessionIds.length
  })
  await inPortions(trashed.history, demoRevision, portion => {
    const { sessionIds } = history.emptyTrash(portion)
    for (const sessionId of sessionIds) files.permanentDeleteHistoryRecordingFile(sessionId)
    deleted.history += sessionIds.length
  })
  return deleted
}

/** Files that other notes show don't go with their own. */
function handOver(shared: SharedAttachment[], attachments: AttachmentsStore, files: DeletedFiles): void {
  if (isDemoModeActive()) return
  for (const file of shared) attachments.handOver(file, files.moveNoteAttachmentFile(file, file.heirId))
}

/** Deletes all notes for good, also those in the trash. */
export async function clearNotes(notes: NotesStore, files: DeletedFiles): Promise<void> {
  const demoRevision = currentDemoRevision()
  const sessionIds = await notes.storedIds()
  if (demoRevision !== currentDemoRevision()) return
  await notes.clear()
  await inPortions(sessionIds, demoRevision, portion => {
    for (const sessionId of portion) deleteNoteFiles(files, sessionId)
  })
}

export function deleteNoteFiles(files: DeletedFiles, sessionId: string): void {
  files.permanentDeleteNoteRecordingFile(sessionId)
  files.removeNoteAttachmentsDir(sessionId)
}

/** Stops when demo mode puts other data in the place of those that were listed. */
export async function inPortions(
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
