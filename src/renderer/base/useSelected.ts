import { useMemo, useSyncExternalStore } from 'react'
import { deepEqual } from '#shared/snapshot/deep-equal'

interface Store<State> {
  read: () => State
  subscribe: (listener: () => void) => () => void
}

/**
 * Selects a part of a store's state. The component renders again only when the content of that part changes;
 * until then the result stays the same object.
 */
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
