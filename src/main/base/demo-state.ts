// State of the demo mode, in which the application shows a sample workspace instead of the user's own. Stores
// and callers of the back end read it, so this module imports none of them.
import type { AuthState, DeviceInfo } from '#shared/account/records'
import type { DemoModeState } from '#shared/snapshot/records'
import type { DictationStats, DictationStatsQuery } from '#shared/statistics/records'

/** What the demo mode shows in place of the user's own account, devices and statistics. */
export interface DemoWorkspace {
  locale: NonNullable<DemoModeState['locale']>
  account: AuthState
  devices: DeviceInfo[]
  statistics(query: DictationStatsQuery): DictationStats
  /** Ends the demo mode and shows the user's own workspace again. */
  leave(): Promise<void>
}

const state: DemoModeState = { active: false, locale: null, revision: 0 }
let workspace: DemoWorkspace | null = null

export function isDemoModeActive(): boolean {
  return state.active
}

/**
 * A number that increases with every change of the demo mode. Work that began under another number must
 * discard its result.
 */
export function currentDemoRevision(): number {
  return state.revision
}

export function getDemoModeStatus(): DemoModeState {
  return state
}

/** Returns the sample workspace; `null` while the user's own workspace is shown. */
export function getDemoWorkspace(): DemoWorkspace | null {
  return workspace
}

export function setDemoWorkspace(next: DemoWorkspace | null): void {
  workspace = next
  state.active = next !== null
  state.locale = next?.locale ?? null
  state.revision += 1
}
