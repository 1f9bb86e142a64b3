import type { SessionState, WarmSessionPhase, WarmSessionState } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from '../../base/host'
import { mainState } from '../../base/state'

const ACTIVE_SESSION_STATES: readonly SessionState[] = [
  'starting',
  'recording',
  'transcribing',
  'correcting',
  'inserting',
]

/** Updates the state of the prepared session in the snapshot. Details that aren't given stay unchanged. */
export function setWarmState(
  warmState: WarmSessionState,
  { error = mainState.lastWarmError, phase = mainState.warmPhase }: WarmStateDetails = {},
): void {
  const next = {
    warmState,
    warmPhase: phase,
    warmExpiresAt: mainState.prewarmedAsrSession?.expiresAt ?? null,
    lastWarmError: error,
  }
  const hasChanged = (Object.keys(next) as (keyof typeof next)[]).some(key => mainState[key] !== next[key])
  if (!hasChanged) return
  Object.assign(mainState, next)
  if (mainState.lastBroadcastedSnapshot) broadcastSessionSnapshot({ skipSideEffects: true })
}

interface WarmStateDetails {
  error?: string | null
  phase?: WarmSessionPhase | null
}

export function isDictationUnderWay(): boolean {
  return ACTIVE_SESSION_STATES.some(state => state === mainState.activeSession?.state)
}

/** Whether a dictation needs the user's only speech stream: then none can be opened in advance. */
export function foregroundHoldsAsrSlot(): boolean {
  return mainState.pendingHudSession !== null || isDictationUnderWay()
}
