/*
 * Checks the store without React: what `send` returns, when listeners are called, and what an
 * error in the reducer leaves behind.
 */
import { expect, test } from 'vitest'
import { createReducerStore } from './useReducerStore'

test('an action that changes nothing is refused and notifies no listener', () => {
  // Returns the same object if the state already fits the action, which the store takes as a
  // refusal.
  const store = createReducerStore({ isBusy: false }, (state, action: 'start' | 'stop') =>
    state.isBusy === (action === 'start') ? state : { isBusy: action === 'start' },
  )
  const heard: boolean[] = []
  const stopListening = store.subscribe(() => heard.push(store.read().isBusy))

  expect([store.send('start'), store.send('start'), store.send('stop')]).toEqual([true, false, true])
  expect(heard).toEqual([true, false])

  stopListening()
  store.send('start')
  expect(heard).toHaveLength(2)
})

test('a reducer that throws leaves the state unchanged', () => {
  const store = createReducerStore(1, (state, action: 'add' | 'fail') => {
    if (action === 'fail') throw new Error('no')
    return state + 1
  })
  expect(() => store.send('fail')).toThrow('no')
  // The state is still 1 after the error, so adding gives 2.
  expect([store.send('add'), store.read()]).toEqual([true, 2])
})
