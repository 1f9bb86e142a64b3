import { useState, useSyncExternalStore } from 'react'

export interface ReducerStore<State, Action> {
  read: () => State
  subscribe: (listener: () => void) => () => void
  /** Tells whether the action changed anything: a page starts work only when its reducer agreed to it. */
  send: (action: Action) => boolean
}

type Reducer<State, Action> = (state: State, action: Action) => State

/** Asynchronous state of a page: it can be read and changed from work that outlives one rendering. */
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

/** The same object unless the change makes a difference, as a reducer has to tell. */
export function changed<State extends object>(state: State, change: Partial<NoInfer<State>>): State {
  const names = Object.keys(change) as (keyof State)[]
  return names.every(name => Object.is(state[name], change[name])) ? state : { ...state, ...change }
}
