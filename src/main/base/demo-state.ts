// Whether the application shows its sample workspace. Every store and every caller of the back end asks here, so
// this module imports none of them.
import type { DemoModeState } from '#shared/records/snapshot'

const state: DemoModeState = { active: false, locale: null, revision: 0 }

export function isDemoModeActive(): boolean {
  return state.active
}

/** Moves with every change of mode: work begun under another revision drops its result. */
export function currentDemoRevision(): number {
  return state.revision
}

export function getDemoModeStatus(): DemoModeState {
  return state
}
