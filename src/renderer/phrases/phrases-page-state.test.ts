/*
 * Drives the reducer through a store and checks the rules that span several actions: what a new
 * snapshot clears, how a running request blocks others and when its answer is ignored. `send`
 * returns `false` when the reducer refuses an action, and the tests rely on that.
 */
import { expect, test } from 'vitest'
import { createReducerStore } from '../base/useReducerStore'
import { initialPhrasesPageState, phrasesPageReducer } from './phrases-page-state'
import { group, phrase, snapshot } from './testing/sample-phrases'

const work = group('Work')

function openScreen() {
  const store = createReducerStore(initialPhrasesPageState(), phrasesPageReducer)
  store.send({ type: 'snapshot_received', snapshot: snapshot([phrase('a'), phrase('b')], [work]) })
  return store
}

test('groups and phrases that another computer has deleted disappear from the filter, the selection and the dialogs', () => {
  const store = openScreen()
  store.send({ type: 'select_filter', filter: { kind: 'group', groupId: 'Work' } })
  store.send({ type: 'toggle_select_mode' })
  store.send({ type: 'toggle_select_all', visibleIds: ['a', 'b'] })
  store.send({ type: 'open_group_composer', group: work })
  store.send({ type: 'open_dialog', dialog: { phase: 'confirm_delete_group', group: work } })
  // Lacks both phrase 'a' and the group, on which the filter, the group bar and the dialog depend.
  store.send({ type: 'snapshot_received', snapshot: snapshot([phrase('b')]) })
  expect(store.read()).toMatchObject({ filter: { kind: 'all' }, dialog: null, groupComposer: null })
  expect(store.read().selection).toEqual(new Set(['b']))
})

test('a running deletion can neither be confirmed again nor closed, and ends the selection', () => {
  const store = openScreen()
  store.send({ type: 'toggle_select_mode' })
  store.send({ type: 'open_dialog', dialog: { phase: 'confirm_delete_phrases', ids: ['a'] } })
  // Two symbols stand for two clicks on the same button: while the first request runs, the second
  // must not start another deletion.
  const [request, again] = [Symbol(), Symbol()]
  expect(store.send({ type: 'begin', operation: 'dialog', request })).toBe(true)
  expect(store.send({ type: 'begin', operation: 'dialog', request: again })).toBe(false)
  expect(store.send({ type: 'close_dialog' })).toBe(false)
  // The answer counts because it carries the symbol that `begin` stored. The dialog had asked
  // about phrases, so the selection goes as well.
  store.send({ type: 'end', operation: 'dialog', request, isDone: true })
  expect(store.read()).toMatchObject({ dialog: null, selection: null })
})

test('the answer for a group name is ignored when the user has begun to rename another group', () => {
  const store = openScreen()
  const request = Symbol()
  store.send({ type: 'open_group_composer', group: null })
  store.send({ type: 'group_composer_input', name: 'Home' })
  store.send({ type: 'begin', operation: 'groupName', request })
  // Opening the bar again drops the symbol of the running request, so its `end` below no longer
  // matches.
  store.send({ type: 'open_group_composer', group: work })
  expect(store.send({ type: 'end', operation: 'groupName', request, isDone: true })).toBe(false)
  expect(store.read().groupComposer).toEqual({ group: work, name: 'Work' })
})

test('a request to create a phrase opens the editor only once', () => {
  const store = openScreen()
  expect(store.send({ type: 'consume_create_seq', seq: 0 })).toBe(false)
  expect(store.send({ type: 'consume_create_seq', seq: 1 })).toBe(true)
  // Closing the editor leaves the handled number at 1, so the same request can't open it again.
  store.send({ type: 'close_dialog' })
  expect(store.send({ type: 'consume_create_seq', seq: 1 })).toBe(false)
})
