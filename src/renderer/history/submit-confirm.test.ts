/*
 * Confirms the deletion of three selected entries against a fake API whose calls only finish once
 * all have begun, then checks that the dialog is closed and the selection empty.
 */
import { expect, test, vi } from 'vitest'
import type { AppSnapshot } from '#shared/snapshot/records'
import { createReducerStore } from '../base/useReducerStore'
import { historyPageReducer, initialHistoryPageState } from './page-state'
import { submitHistoryConfirm } from './submit-confirm'

test('selected entries are deleted at the same time, not one after the other', async () => {
  const store = createReducerStore(initialHistoryPageState([]), historyPageReducer)
  const ids = ['a', 'b', 'c']
  store.send({ type: 'selection.toggleMode' })
  store.send({ type: 'selection.toggleAll', visibleIds: ids })
  store.send({ type: 'confirm.open', action: { kind: 'delete_selected', ids } })

  const asked: string[] = []
  // If the calls ran in turn, the first would wait for the other two until `waitUntil` times out,
  // and the test would fail.
  const deleteHistory = async (sessionId: string) => {
    asked.push(sessionId)
    await vi.waitUntil(() => asked.length === ids.length)
    return {} as AppSnapshot
  }
  // Rejects, so that calling the wrong method fails the test.
  const unused = () => Promise.reject(new Error('nobody asked for it'))
  await submitHistoryConfirm({ deleteHistory, deleteRecording: unused, convertToNote: unused }, store)
  expect(asked).toEqual(ids)
  expect(store.read()).toMatchObject({ confirm: { phase: 'closed' }, selection: { ids: new Set() } })
})
