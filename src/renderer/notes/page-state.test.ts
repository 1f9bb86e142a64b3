/*
 * Runs the reducer of the notes screen without any interface: `after` folds a list of actions over
 * the initial state, and the tests look at the state that results. They cover paging, the trash,
 * the selection and notes that disappear. The last group checks object identity instead of
 * content, because the reducer must hand back the very same state when an action has no effect.
 */
import { describe, expect, test } from 'vitest'
import type { NoteEntry } from '#shared/notes/records'
import { initialNotesPageState, type NotesPageAction, notesPageReducer } from './page-state'

const after = (...actions: NotesPageAction[]) => actions.reduce(notesPageReducer, initialNotesPageState())
const entry = { sessionId: 'a' } as NoteEntry

/**
 * With `total: 100`, the first 30 rows grow to 60. A second step would reach 90, but a total of 70
 * stops it there.
 */
const more: NotesPageAction = { type: 'page.loadMore', total: 100 }
const select: NotesPageAction = { type: 'selection.toggleMode' }
const toTrash: NotesPageAction = { type: 'folder.set', folderFilter: 'trash' }
const open: NotesPageAction = { type: 'surface.open', sessionId: 'a' }
const ask: NotesPageAction = { type: 'confirm.open', action: { kind: 'delete_note', entry } }

test('the list grows page by page up to its end, and a changed list starts with its first page again', () => {
  expect(after(more).visibleCount).toBe(60)
  expect(after(more, { type: 'page.loadMore', total: 70 }).visibleCount).toBe(70)
  for (const other of [
    { type: 'query.set', query: 'bread' },
    { type: 'color.set', colorFilter: 'red' },
    { type: 'sort.toggle' },
    toTrash,
  ] satisfies NotesPageAction[]) {
    expect(after(more, other).visibleCount).toBe(30)
  }
})

test('the trash closes the open note and has no selection', () => {
  expect(after(select, open, toTrash)).toMatchObject({
    surface: { mode: 'list' },
    selection: { phase: 'off' },
  })
  // Inside the trash the reducer ignores selection actions, so selecting can't be switched on
  // afterwards either.
  expect(after(toTrash, select).selection.phase).toBe('off')
})

test('toggling everything selects all notes that were found, and then none', () => {
  const all: NotesPageAction = { type: 'selection.toggleAll', visibleIds: ['a', 'b'] }
  // "c" isn't among the visible ids and drops out: the first toggle replaces the selection instead
  // of adding to it. The second empties it but leaves the mode on.
  expect(after(select, { type: 'selection.toggleOne', sessionId: 'c' }, all).selection).toEqual({
    phase: 'on',
    ids: new Set(['a', 'b']),
  })
  expect(after(select, all, all).selection).toEqual({ phase: 'on', ids: new Set() })
})

test('a deleted note is neither open nor selected', () => {
  const one: NotesPageAction = { type: 'selection.toggleOne', sessionId: 'a' }
  // Only "b" is still valid, so one action has to close "a" and unselect it.
  const state = after(select, one, open, { type: 'surface.reconcile', validIds: new Set(['b']) })
  expect(state).toMatchObject({ surface: { mode: 'list' }, selection: { phase: 'on', ids: new Set() } })
})

describe('an action that changes nothing returns the same state, so that no work starts twice', () => {
  test.each<[string, NotesPageAction[], NotesPageAction]>([
    ['the note is open', [open], open],
    ['nothing is selected', [], { type: 'selection.toggleOne', sessionId: 'a' }],
    [
      'an export runs',
      [{ type: 'transfer.start', phase: 'exporting' }],
      { type: 'transfer.start', phase: 'importing' },
    ],
    ['it is being deleted', [ask, { type: 'confirm.submit' }], { type: 'confirm.submit' }],
    ['it can’t be taken back any more', [ask, { type: 'confirm.submit' }], { type: 'confirm.cancel' }],
    ['everything is shown', [], { type: 'page.loadMore', total: 30 }],
    ['the open note is still there', [open], { type: 'surface.reconcile', validIds: new Set(['a']) }],
  ])('when %s', (_reason, before, action) => {
    const state = after(...before)
    // `toBe` is essential here: `toEqual` would also accept a fresh copy with equal content.
    expect(notesPageReducer(state, action)).toBe(state)
  })
})
