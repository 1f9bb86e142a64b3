/*
 * Checks how a confirmed action runs, using the real reducer and store with fake calls to the
 * desktop. Each fake writes what it was asked to do into one shared list, so the tests can compare
 * the order of saving and deleting. A test opens the confirmation first and then submits it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { FolderEntry, NoteEntry } from '#shared/notes/records'
import { createReducerStore } from '../../base/useReducerStore'
import { initialNotesPageState, type NoteConfirmAction, notesPageReducer } from '../page-state'
import { submitNotesConfirm } from './confirm-submission'

const note = (sessionId: string) => ({ sessionId }) as NoteEntry
/**
 * Shared by all fakes and replaced before each test, so no calls carry over.
 */
let done: string[]
beforeEach(() => {
  done = []
})

/**
 * `fails` makes each fake reject, the saving one included.
 */
function confirmed(action: NoteConfirmAction, fails = false) {
  const store = createReducerStore(initialNotesPageState(), notesPageReducer)
  const noting = (what: string) =>
    vi.fn(async (id?: string) => {
      // Recorded before the error is thrown, so failed calls are listed too. A call with an id
      // gives "delete a", one without gives just "empty trash".
      done.push(id ? `${what} ${id}` : what)
      if (fails) throw new Error('disk full')
    })
  const api = {
    deleteNote: noting('delete'),
    deleteNoteRecording: noting('delete recording'),
    permanentDeleteNote: noting('delete for good'),
    emptyTrash: noting('empty trash'),
    deleteFolder: noting('delete folder'),
  } as unknown as Parameters<typeof submitNotesConfirm>[0]['api']
  const submission = { api, store, saveNote: noting('save'), forgetDeleted: vi.fn() }
  const submit = () => submitNotesConfirm(submission)
  return { store, submit, confirm: () => store.send({ type: 'confirm.open', action }) }
}

test('selected notes are saved and then deleted, all at the same time', async () => {
  const { confirm, submit } = confirmed({ kind: 'delete_selected', ids: ['a', 'b'] })
  confirm()
  await submit()
  // Both saves come before the first deletion because each note's work starts at once and pauses
  // at its save. One after the other would give "save a", "delete a", "save b", "delete b".
  expect(done).toEqual(['save a', 'save b', 'delete a', 'delete b'])
})

test('confirming twice deletes only once', async () => {
  const { confirm, submit } = confirmed({ kind: 'permanent_delete', entry: note('a') })
  confirm()
  // The first call moves the store to submitting before it awaits anything, so the second finds
  // its event declined and returns.
  await Promise.all([submit(), submit()])
  expect(done).toEqual(['delete for good a'])
})

test('when the folder that the list shows is deleted, the list shows all notes', async () => {
  const { store, confirm, submit } = confirmed({ kind: 'delete_folder', folder: { id: 'f' } as FolderEntry })
  // The filter must match the deleted folder, since only then is it reset.
  store.send({ type: 'folder.set', folderFilter: 'f' })
  confirm()
  await submit()
  expect(store.read().folderFilter).toBe('all')
})

test('the dialog closes even if the action fails, and the caller gets the error', async () => {
  const { store, confirm, submit } = confirmed({ kind: 'delete_note', entry: note('a') }, true)
  confirm()
  await expect(submit()).rejects.toThrow('disk full')
  // The failed save is swallowed and the deletion is still tried; the error that reaches the
  // caller comes from the deletion.
  expect(done).toEqual(['save a', 'delete a'])
  expect(store.read().confirm.phase).toBe('closed')
})
