import { useState, useSyncExternalStore } from 'react'

export interface ReducerStore<State, Action> {
  read: () => State
  subscribe: (listener: () => void) => () => void
  /** Sends the reducer an action. Returns false if the reducer refuses it, by leaving the state as it is. */
  send: (action: Action) => boolean
}

type Reducer<State, Action> = (state: State, action: Action) => State

/** State of a page for asynchronous tasks: they can read and change it at any time, not only in a render. */
export function useReducerStore<State, Action>(
  init: () => State,
  reducer: Reducer<State, Action>,
): [State, ReducerStore<State, Action>] {
  const [store] = useState(() => createReducerStore(init(), reducer))
  return [useSyncExternalStore(store.subscribe, store.read), store]
}

export function createReducerStore<State, Action>(
  state: State,
  reducer: Reducer<State, Action>,
): ReducerStore<State, Action> {
  const listeners = new Set<() => void>()
  return {
    read: () => state,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    send(action) {
      const next = reducer(state, action)
      if (next === state) return false
      state = next
      for (const listener of listeners) listener()
      return true
    },
  }
}

/** Applies a change to the state. If nothing changes, the same object is returned: the action is refused. */
export function changed<State extends object>(state: State, change: Partial<NoInfer<State>>): State {
  const names = Object.keys(change) as (keyof State)[]
  return names.every(name => Object.is(state[name], change[name])) ? state : { ...state, ...change }
}
