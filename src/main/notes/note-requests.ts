import { noteSearchRequestSchema } from '#shared/notes/records'
import { changeText } from '#shared/text/text-change'
import { isDemoModeActive } from '../base/demo-state'
import { broadcastNoteTextSnapshot, broadcastSnapshot } from '../base/host'
import type { RequestHandlers } from '../base/requests'
import type { DatabaseStores, FallbackStores } from '../database'
import { createNote } from './create-note'
import { clearNotes, type DeletedFiles, deleteForGood, deleteNote, emptyTrash } from './deletion'
import type { UnsavedTexts } from './unsaved-texts'

export interface NoteFiles extends DeletedFiles {
  hasNoteRecording(sessionId: string): boolean
  softDeleteNoteRecordingFile(sessionId: string): unknown
  restoreNoteRecordingFile(sessionId: string): boolean
}

/**
 * Answers the requests of pages about notes. A note is changed before its files are deleted, and after they
 * were restored: if a request is interrupted, no note has lost its recording.
 */
export function noteRequests(
  stores: DatabaseStores | FallbackStores,
  files: NoteFiles,
  unsaved: UnsavedTexts,
): RequestHandlers {
  const { notes } = stores

  return {
    createNote: () => createNote(notes),

    async updateNoteText(_page, { sessionId, finalText }) {
      await unsaved.follow(sessionId, () => notes.updateText(sessionId, finalText))
      return broadcastNoteTextSnapshot(sessionId)
    },

    async changeNoteText(_page, { sessionId, change, of }) {
      const note = await notes.findById(sessionId)
      if (note?.updatedAt !== of.updatedAt || note?.finalText.length !== of.length) return null
      await unsaved.follow(sessionId, () => notes.updateText(sessionId, changeText(note.finalText, change)))
      return broadcastNoteTextSnapshot(sessionId)
    },

    async updateNoteColor(_page, { sessionId, colorTag }) {
      await notes.updateColor(sessionId, colorTag)
      return broadcastSnapshot()
    },

    async moveNoteToFolder(_page, { sessionId, folderId }) {
      await notes.updateFolder(sessionId, folderId)
      return broadcastSnapshot()
    },

    async deleteNote(_page, sessionId) {
      await deleteNote(stores, files, sessionId)
      return broadcastSnapshot()
    },

    async restoreNote(_page, sessionId) {
      if (stores.kind === 'database') {
        const hasRecording = files.restoreNoteRecordingFile(sessionId) || files.hasNoteRecording(sessionId)
        stores.notes.restore(sessionId)
        if (!hasRecording && !isDemoModeActive()) stores.notes.updateAudioFlag(sessionId, false)
      }
      return broadcastSnapshot()
    },

    async permanentDeleteNote(_page, sessionId) {
      await deleteForGood(stores, files, sessionId)
      return broadcastSnapshot()
    },

    listDeletedNotes: () => (stores.kind === 'database' ? stores.notes.listDeleted() : []),

    async searchNotes(_page, request) {
      const { success, data } = noteSearchRequestSchema.safeParse(request)
      if (!success) return { sessionIds: [] }
      const { query, ...options } = data
      const hits = await stores.notes.searchNotes(query, options)
      return { sessionIds: hits.map(hit => hit.sessionId) }
    },

    async emptyTrash() {
      if (stores.kind === 'database') await emptyTrash(stores, files)
      return broadcastSnapshot()
    },

    async clearNotes() {
      await clearNotes(notes, files)
      return broadcastSnapshot()
    },
  }
}
