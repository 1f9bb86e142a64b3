/*
 * Defines the state of the account screen and the rules for changing it, as a pure reducer without
 * requests or timers. Device list, name edit, device sign-out and resend are small state machines,
 * and an action touches just one of them. `changeOf` checks whether the current phase allows the
 * action and returns the changed part, or `false`. The reducer then hands back the identical state
 * object, which lets a caller detect a refused step.
 */
import type { DeviceInfo } from '#shared/account/records'

/** State of the account screen. Its four parts change independently of each other. */
export interface AccountViewState {
  /** While a new device list loads, and after a failure, `devices` still holds the last one. */
  devices: { reqId: number; devices?: DeviceInfo[] } & (
    | { phase: 'loading' | 'ready' }
    | { phase: 'error'; message: string }
  )
  /**
   * A draft exists only during an edit or a save, so code has to check the phase before reading
   * it.
   */
  nameEdit: { phase: 'idle' } | { phase: 'editing' | 'saving'; draft: string }
  deviceLogout: { phase: 'closed' } | { phase: 'confirming' | 'submitting'; deviceId: string }
  resend: { phase: 'idle' | 'sending' } | { phase: 'cooldown'; secondsLeft: number }
}

export type AccountViewAction =
  | { type: 'devices.load'; reqId: number }
  | { type: 'devices.loaded'; reqId: number; devices: DeviceInfo[] }
  | { type: 'devices.failed'; reqId: number; message: string }
  | { type: 'name.start'; initial: string }
  | { type: 'name.change'; draft: string }
  | { type: 'name.cancel' | 'name.save' | 'name.saved' }
  | { type: 'logoutDevice.prompt'; deviceId: string }
  | { type: 'logoutDevice.cancel' | 'logoutDevice.submit' | 'logoutDevice.succeeded' | 'logoutDevice.failed' }
  | { type: 'resend.sent'; cooldownSeconds: number }
  | { type: 'resend.start' | 'resend.failed' | 'resend.tick' }

/**
 * Shared by several transitions. Parts of the state are replaced and never modified in place, so
 * sharing is possible.
 */
const IDLE = { phase: 'idle' } as const
const CLOSED = { phase: 'closed' } as const

export const INITIAL_ACCOUNT_VIEW: AccountViewState = {
  devices: { phase: 'loading', reqId: 0 },
  nameEdit: IDLE,
  deviceLogout: CLOSED,
  resend: IDLE,
}

/** Applies an action to the screen's state. Returns the same object when the action isn't possible now. */
export function accountViewReducer(state: AccountViewState, action: AccountViewAction): AccountViewState {
  const next = changeOf(state, action)
  return next ? { ...state, ...next } : state
}

function changeOf(
  { devices: load, nameEdit, deviceLogout, resend }: AccountViewState,
  action: AccountViewAction,
): Partial<AccountViewState> | false {
  const { reqId, devices } = load
  switch (action.type) {
    // Accepted in any phase, as a newer request takes over from a running one. The old list is
    // carried along, and an earlier error message goes.
    case 'devices.load':
      return { devices: { phase: 'loading', reqId: action.reqId, devices } }
    case 'devices.loaded':
      // With requests 1 and 2 under way, `reqId` is 2: an answer to 1 changes nothing, whether it
      // comes before or after the answer to 2.
      return action.reqId === reqId && { devices: { phase: 'ready', reqId, devices: action.devices } }
    case 'devices.failed':
      return (
        action.reqId === reqId && { devices: { phase: 'error', reqId, devices, message: action.message } }
      )

    case 'name.start':
      // Refused during a save, so a new edit can't overwrite the draft being saved.
      return nameEdit.phase === 'idle' && { nameEdit: { phase: 'editing', draft: action.initial } }
    case 'name.change':
      return nameEdit.phase === 'editing' && { nameEdit: { phase: 'editing', draft: action.draft } }
    case 'name.cancel':
      // Accepted during a save as well. The `name.saved` that follows then finds another phase and
      // is ignored.
      return nameEdit.phase !== 'idle' && { nameEdit: IDLE }
    case 'name.save':
      return nameEdit.phase === 'editing' && { nameEdit: { ...nameEdit, phase: 'saving' } }
    case 'name.saved':
      return nameEdit.phase === 'saving' && { nameEdit: IDLE }

    case 'logoutDevice.prompt':
      // A prompt for another device may replace an open question, but not a running request, whose
      // failure must return to its own device.
      return (
        deviceLogout.phase !== 'submitting' && {
          deviceLogout: { phase: 'confirming', deviceId: action.deviceId },
        }
      )
    case 'logoutDevice.cancel':
      // Once submitted, the question can't be cancelled; only the request's outcome ends that
      // phase.
      return deviceLogout.phase === 'confirming' && { deviceLogout: CLOSED }
    case 'logoutDevice.submit':
      return deviceLogout.phase === 'confirming' && { deviceLogout: { ...deviceLogout, phase: 'submitting' } }
    case 'logoutDevice.succeeded':
      return deviceLogout.phase === 'submitting' && { deviceLogout: CLOSED }
    case 'logoutDevice.failed':
      return deviceLogout.phase === 'submitting' && { deviceLogout: { ...deviceLogout, phase: 'confirming' } }

    case 'resend.start':
      return resend.phase === 'idle' && { resend: { phase: 'sending' } }
    case 'resend.sent': {
      // At least 1, as `cooldown` with 0 seconds isn't a valid state: a cooldown of 0 still waits
      // for one tick.
      const secondsLeft = Math.max(1, action.cooldownSeconds)
      return resend.phase === 'sending' && { resend: { phase: 'cooldown', secondsLeft } }
    }
    case 'resend.failed':
      return resend.phase === 'sending' && { resend: IDLE }
    case 'resend.tick': {
      if (resend.phase !== 'cooldown') return false
      // From 2 the tick leads to 1, and from 1 straight to `idle`, so 0 is never stored.
      const secondsLeft = resend.secondsLeft - 1
      return { resend: secondsLeft > 0 ? { phase: 'cooldown', secondsLeft } : IDLE }
    }
  }
}
