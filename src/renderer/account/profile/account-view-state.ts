import type { DeviceInfo } from '#shared/account/records'

/** The four things that go on in the account screen, each on its own. */
export interface AccountViewState {
  /** A running or failed load keeps the last list. */
  devices: { reqId: number; devices?: DeviceInfo[] } & (
    | { phase: 'loading' | 'ready' }
    | { phase: 'error'; message: string }
  )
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

export const INITIAL_ACCOUNT_VIEW: AccountViewState = {
  devices: { phase: 'loading', reqId: 0 },
  nameEdit: { phase: 'idle' },
  deviceLogout: { phase: 'closed' },
  resend: { phase: 'idle' },
}

/** An action that doesn't fit gives back the same state. */
export function accountViewReducer(state: AccountViewState, action: AccountViewAction): AccountViewState {
  const devices = changeDevices(state.devices, action)
  const nameEdit = changeNameEdit(state.nameEdit, action)
  const deviceLogout = changeDeviceLogout(state.deviceLogout, action)
  const resend = changeResend(state.resend, action)
  const next = { devices, nameEdit, deviceLogout, resend }
  const isSame = Object.entries(next).every(([name, part]) => part === state[name as keyof AccountViewState])
  return isSame ? state : next
}

type Part<Name extends keyof AccountViewState> = (
  part: AccountViewState[Name],
  action: AccountViewAction,
) => AccountViewState[Name]

const changeDevices: Part<'devices'> = (part, action) => {
  switch (action.type) {
    case 'devices.load':
      return { phase: 'loading', reqId: action.reqId, devices: part.devices }
    case 'devices.loaded':
      if (action.reqId !== part.reqId) return part
      return { phase: 'ready', reqId: part.reqId, devices: action.devices }
    case 'devices.failed':
      if (action.reqId !== part.reqId) return part
      return { phase: 'error', reqId: part.reqId, devices: part.devices, message: action.message }
    default:
      return part
  }
}

const changeNameEdit: Part<'nameEdit'> = (part, action) => {
  switch (action.type) {
    case 'name.start':
      return part.phase === 'idle' ? { phase: 'editing', draft: action.initial } : part
    case 'name.change':
      return part.phase === 'editing' ? { phase: 'editing', draft: action.draft } : part
    case 'name.cancel':
      return part.phase === 'idle' ? part : { phase: 'idle' }
    case 'name.save':
      return part.phase === 'editing' ? { phase: 'saving', draft: part.draft } : part
    case 'name.saved':
      return part.phase === 'saving' ? { phase: 'idle' } : part
    default:
      return part
  }
}

const changeDeviceLogout: Part<'deviceLogout'> = (part, action) => {
  switch (action.type) {
    case 'logoutDevice.prompt':
      return part.phase === 'submitting' ? part : { phase: 'confirming', deviceId: action.deviceId }
    case 'logoutDevice.cancel':
      return part.phase === 'confirming' ? { phase: 'closed' } : part
    case 'logoutDevice.submit':
      return part.phase === 'confirming' ? { phase: 'submitting', deviceId: part.deviceId } : part
    case 'logoutDevice.succeeded':
      return part.phase === 'submitting' ? { phase: 'closed' } : part
    case 'logoutDevice.failed':
      return part.phase === 'submitting' ? { phase: 'confirming', deviceId: part.deviceId } : part
    default:
      return part
  }
}

const changeResend: Part<'resend'> = (part, action) => {
  switch (action.type) {
    case 'resend.start':
      return part.phase === 'idle' ? { phase: 'sending' } : part
    case 'resend.sent':
      if (part.phase !== 'sending') return part
      return { phase: 'cooldown', secondsLeft: Math.max(1, action.cooldownSeconds) }
    case 'resend.failed':
      return part.phase === 'sending' ? { phase: 'idle' } : part
    case 'resend.tick':
      if (part.phase !== 'cooldown') return part
      return part.secondsLeft <= 1
        ? { phase: 'idle' }
        : { phase: 'cooldown', secondsLeft: part.secondsLeft - 1 }
    default:
      return part
  }
}
