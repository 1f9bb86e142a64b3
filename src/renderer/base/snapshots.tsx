// What every part of a window stands on: the newest snapshot, of which each draws only what it selects, and the way
// to the process behind the page.
import { createContext, type ReactNode, useContext, useMemo, useSyncExternalStore } from 'react'
import { deepEqual } from '#shared/snapshot/deep-equal'
import type { AppSnapshot } from '#shared/snapshot/records'
import type { PageApi } from './bridge/desktop-api'
import type { SnapshotStore } from './snapshot-store'

interface Surroundings {
  api: PageApi
  /** Has its first snapshot. */
  snapshots: SnapshotStore
}

const SurroundingsContext = createContext<Surroundings | null>(null)

export function SnapshotProvider({ api, snapshots, children }: Surroundings & { children: ReactNode }) {
  const surroundings = useMemo(() => ({ api, snapshots }), [api, snapshots])
  return <SurroundingsContext value={surroundings}>{children}</SurroundingsContext>
}

/**
 * Draws its component again only when what is selected has other content; until then it stays the same object.
 *
 *     const { email } = useSnapshot(snapshot => snapshot.auth)
 *
 * Select members, and leave what takes time, such as sorting them, to `useMemo`. Put through `useDeferredValue` what
 * brings in a screen that has to be loaded first, or draws so much that the user's typing would wait.
 */
export function useSnapshot<Selected>(select: (snapshot: AppSnapshot) => Selected): Selected {
  const { snapshots } = useSurroundings()
  const keep = useMemo(() => keepWhileEqual<Selected>(), [])
  return useSyncExternalStore(snapshots.subscribe, () => keep(select(snapshots.read()!)))
}

export function useDesktopApi(): PageApi {
  return useSurroundings().api
}

function useSurroundings(): Surroundings {
  const surroundings = useContext(SurroundingsContext)
  if (!surroundings) throw new Error('There is no SnapshotProvider above')
  return surroundings
}

function keepWhileEqual<Value>(): (next: Value) => Value {
  let kept: { value: Value } | undefined
  return next => {
    if (!kept || !deepEqual(kept.value, next)) kept = { value: next }
    return kept.value
  }
}
