import { useMemo, useSyncExternalStore } from 'react'
import { deepEqual } from '#shared/snapshot/deep-equal'

interface Store<State> {
  read: () => State
  subscribe: (listener: () => void) => () => void
}

/** Draws its component again only when what is selected has other content; until then it stays the same object. */
export function useSelected<State, Selected>(
  { read, subscribe }: Store<State>,
  select: (state: State) => Selected,
): Selected {
  const keep = useMemo(() => keepWhileEqual<Selected>(), [])
  return useSyncExternalStore(subscribe, () => keep(select(read())))
}

function keepWhileEqual<Value>(): (next: Value) => Value {
  let kept: { value: Value } | undefined
  return next => {
    if (!kept || !deepEqual(kept.value, next)) kept = { value: next }
    return kept.value
  }
}
