import type { PhoneMicDeviceKind } from '#shared/phone-mic/records'
import type { UserSettings } from '#shared/settings/schema'
import type { DictationSource } from '../base/phone-microphone'

export interface InputDevice {
  deviceId: string
  kind: PhoneMicDeviceKind
  connected: boolean
  available: boolean
}

export interface InputChoice {
  settings: UserSettings['phoneMic']
  /** Paired phones and watches, starting with the last to connect. Disconnected ones may be missing. */
  devices: InputDevice[]
  pairedKinds: ReadonlySet<PhoneMicDeviceKind>
  hasLocalInput: boolean
}

/**
 * Chooses the microphone for a dictation. If the user has chosen phones or watches, no other kind replaces
 * them. With "auto", any that is available can be used.
 */
export function resolveDictationInput(choice: InputChoice): DictationSource {
  const { settings, devices, pairedKinds, hasLocalInput } = choice
  const { enabled, inputSource } = settings
  if (!enabled || inputSource === 'local') return { kind: 'local' }
  const candidates = devices.filter(({ kind }) => inputSource === 'auto' || kind === inputSource)
  const ready = candidates.find(({ connected, available }) => connected && available)
  if (ready) return { kind: 'phone', deviceId: ready.deviceId, deviceKind: ready.kind }
  if (inputSource === 'auto' && hasLocalInput) {
    return pairedKinds.size > 0 ? { kind: 'local', phoneOffline: true } : { kind: 'local' }
  }
  const busy = candidates.find(({ connected }) => connected)
  const isWatchOnly = pairedKinds.has('watch') && !pairedKinds.has('phone')
  const kind = inputSource === 'auto' ? (busy?.kind ?? (isWatchOnly ? 'watch' : 'phone')) : inputSource
  const state = busy ? 'busy' : pairedKinds.has(kind) ? 'offline' : 'unavailable'
  return { kind: 'unavailable', code: `${kind}_${state}` }
}
