import type { DesktopApi } from '#shared/desktop-api'
import type { NoteEntry } from '#shared/notes/records'
import type { NoteConfirmAction, NotesPageStore } from '../page-state'

type Api = Pick<
  DesktopApi,
  'deleteNote' | 'deleteNoteRecording' | 'permanentDeleteNote' | 'emptyTrash' | 'deleteFolder'
>

interface ConfirmSubmission {
  api: Api
  store: NotesPageStore
  /** Saves the newest text before a note is deleted, so that restoring the note brings it back. */
  saveNote: (sessionId: string) => Promise<unknown>
  forgetDeleted: (isGone: (note: NoteEntry) => boolean) => void
}

/** Runs the action that the user has confirmed. The dialog closes even if it fails. */
export async function submitNotesConfirm(submission: ConfirmSubmission): Promise<void> {
  const { store } = submission
  if (!store.send({ type: 'confirm.submit' })) return
  const { confirm } = store.read()
  try {
    if (confirm.phase === 'submitting') await carryOut(confirm.action, submission)
  } finally {
    store.send({ type: 'confirm.finish' })
  }
}

async function carryOut(action: NoteConfirmAction, submission: ConfirmSubmission): Promise<void> {
  const { api, store, saveNote, forgetDeleted } = submission
  const deleteNote = async (sessionId: string) => {
    await saveNote(sessionId).catch(() => {})
    await api.deleteNote(sessionId)
  }

  switch (action.kind) {
    case 'delete_note':
      return deleteNote(action.entry.sessionId)
    case 'delete_selected':
      // Deletes all selected notes at the same time. One after the other, thousands would take minutes, since
      // the whole list is searched and rendered again after each deletion.
      await Promise.all(action.ids.map(deleteNote))
      store.send({ type: 'selection.clear' })
      return
    case 'delete_recording':
      await api.deleteNoteRecording(action.entry.sessionId)
      return
    case 'permanent_delete':
      await api.permanentDeleteNote(action.entry.sessionId)
      forgetDeleted(({ sessionId }) => sessionId === action.entry.sessionId)
      return
    case 'empty_trash':
      await api.emptyTrash()
      forgetDeleted(() => true)
      return
    case 'delete_folder':
      await api.deleteFolder(action.folder.id)
      if (store.read().folderFilter === action.folder.id) {
        store.send({ type: 'folder.set', folderFilter: 'all' })
      }
  }
}
