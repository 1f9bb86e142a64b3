import { beforeEach, expect, test } from 'vitest'
import type { HistoryEntry } from '#shared/history/records'
import { createReducerStore } from '../base/useReducerStore'
import { type HistoryPageStore, historyPageReducer, initialHistoryPageState } from './page-state'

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
const leave = (...ids: string[]) =>
  store.send({ type: 'row.reconcile', validIds: new Set(ids), firstId: ids[0] ?? null })

test('when the open entry goes, the first one opens; one that was closed leaves all closed', () => {
  store.send({ type: 'row.toggleExpand', sessionId: 'b' })
  store.send({ type: 'raw.toggle' })
  expect(leave('b', 'c')).toBe(false)
  leave('c')
  expect(store.read().expanded).toEqual({ sessionId: 'c', showRaw: false })
  store.send({ type: 'row.toggleExpand', sessionId: 'c' })
  leave('a')
  expect(openId()).toBeUndefined()
})

test('a selection outlives another search, and holds only what is still there', () => {
  expect(store.send({ type: 'selection.toggleOne', sessionId: 'a' })).toBe(false)
  store.send({ type: 'selection.toggleMode' })
  store.send({ type: 'selection.toggleAll', visibleIds: ['a', 'b'] })
  store.send({ type: 'query.set', query: 'c' })
  store.send({ type: 'selection.toggleOne', sessionId: 'c' })
  leave('b', 'c')
  expect(selected()).toEqual(['b', 'c'])
  store.send({ type: 'selection.toggleAll', visibleIds: ['b'] })
  expect(selected()).toEqual([])
})

test('another search begins with its first entries', () => {
  store.send({ type: 'page.loadMore', total: 50 })
  expect([store.read().visibleCount, store.send({ type: 'page.loadMore', total: 40 })]).toEqual([40, false])
  store.send({ type: 'sortOrder.toggle' })
  expect(store.read().visibleCount).toBe(20)
})

test('one question and one export at a time', () => {
  store.send({ type: 'confirm.open', action: { kind: 'delete_selected', ids: ['a'] } })
  expect(store.send({ type: 'confirm.submit' })).toBe(true)
  expect(store.send({ type: 'confirm.submit' })).toBe(false)
  expect(store.send({ type: 'confirm.cancel' })).toBe(false)
  expect([store.send({ type: 'export.start' }), store.send({ type: 'export.start' })]).toEqual([true, false])
})
