/*
 * Runs the reducer of the history screen in a store without any rendering. Each test starts with a
 * fresh store of three entries, sends actions and checks the state, or the boolean that `send`
 * returns: false means that nothing changed.
 */
import { beforeEach, expect, test } from 'vitest'
import type { HistoryEntry } from '#shared/history/records'
import { createReducerStore } from '../base/useReducerStore'
import { type HistoryPageStore, historyPageReducer, initialHistoryPageState } from './page-state'

/**
 * The initial state reads only `sessionId`, so the other fields can be missing.
 */
const entries = ['a', 'b', 'c'].map(sessionId => ({ sessionId }) as HistoryEntry)

let store: HistoryPageStore
beforeEach(() => {
  store = createReducerStore(initialHistoryPageState(entries), historyPageReducer)
})
const openId = () => store.read().expanded?.sessionId
const selected = () => {
  const { selection } = store.read()
  return selection.phase === 'on' ? [...selection.ids] : null
}
/**
 * Simulates a new history in which only these entries are left, in this order.
 */
const leave = (...ids: string[]) =>
  store.send({ type: 'row.reconcile', validIds: new Set(ids), firstId: ids[0] ?? null })

test('when the open entry is deleted, the first one opens; after the user has closed it, none opens', () => {
  store.send({ type: 'row.toggleExpand', sessionId: 'b' })
  store.send({ type: 'raw.toggle' })
  // Only `a` is gone, so the open `b` stays as it is.
  expect(leave('b', 'c')).toBe(false)
  leave('c')
  // The replacement card doesn't inherit `showRaw`, which was on for `b`.
  expect(store.read().expanded).toEqual({ sessionId: 'c', showRaw: false })
  store.send({ type: 'row.toggleExpand', sessionId: 'c' })
  leave('a')
  expect(openId()).toBeUndefined()
})

test('a selection survives a new search, and loses only entries that were deleted', () => {
  expect(store.send({ type: 'selection.toggleOne', sessionId: 'a' })).toBe(false)
  store.send({ type: 'selection.toggleMode' })
  store.send({ type: 'selection.toggleAll', visibleIds: ['a', 'b'] })
  store.send({ type: 'query.set', query: 'c' })
  store.send({ type: 'selection.toggleOne', sessionId: 'c' })
  leave('b', 'c')
  expect(selected()).toEqual(['b', 'c'])
  // `b` is the only visible entry and already selected, so this clears the selection, including
  // `c`.
  store.send({ type: 'selection.toggleAll', visibleIds: ['b'] })
  expect(selected()).toEqual([])
})

test('a new sort order starts with the first page again', () => {
  store.send({ type: 'page.loadMore', total: 50 })
  // The first page of 20 has grown by 20 to 40. With a total of 40 there is nothing left to load.
  expect([store.read().visibleCount, store.send({ type: 'page.loadMore', total: 40 })]).toEqual([40, false])
  store.send({ type: 'sortOrder.toggle' })
  expect(store.read().visibleCount).toBe(20)
})

test('only one confirmed action and one export run at a time', () => {
  store.send({ type: 'confirm.open', action: { kind: 'delete_selected', ids: ['a'] } })
  expect(store.send({ type: 'confirm.submit' })).toBe(true)
  expect(store.send({ type: 'confirm.submit' })).toBe(false)
  // Once submitted, the action can't be called off by closing the dialog.
  expect(store.send({ type: 'confirm.cancel' })).toBe(false)
  expect([store.send({ type: 'export.start' }), store.send({ type: 'export.start' })]).toEqual([true, false])
})
