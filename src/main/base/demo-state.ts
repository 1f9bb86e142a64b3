// Whether the application shows its sample workspace. Every store and every caller of the back end asks here, so
// this module imports none of them.
import type { AuthState, DeviceInfo } from '#shared/account/records'
import type { DemoModeState } from '#shared/snapshot/records'
import type { DictationStats, DictationStatsQuery } from '#shared/statistics/records'

/** The sample workspace, as far as other features show it. */
export interface DemoWorkspace {
  locale: NonNullable<DemoModeState['locale']>
  account: AuthState
  devices: DeviceInfo[]
  statistics(query: DictationStatsQuery): DictationStats
  /** Gives the user's own workspace back. */
  leave(): Promise<void>
}

const state: DemoModeState = { active: false, locale: null, revision: 0 }
let workspace: DemoWorkspace | null = null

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

/** Null while the user's own workspace is shown. */
export function getDemoWorkspace(): DemoWorkspace | null {
  return workspace
}

export function setDemoWorkspace(next: DemoWorkspace | null): void {
  workspace = next
  state.active = next !== null
  state.locale = next?.locale ?? null
  state.revision += 1
}
