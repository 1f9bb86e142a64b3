// Phones and watches that record a dictation: what the dictation and they have to tell each other.
import type { PhoneMicDeviceKind } from '#shared/phone-mic/records'
import type { UserSettings } from '#shared/settings/schema'

/** Where the sound of a dictation comes from. */
export type DictationSource =
  /** `phoneOffline`: a device is paired, but none can be used. */
  | { kind: 'local'; phoneOffline?: boolean }
  | { kind: 'phone'; deviceId: string; deviceKind: PhoneMicDeviceKind; captureId?: string }
  /** A code of the error catalogue. */
  | { kind: 'unavailable'; code: string }

export interface PhonePhaseReport {
  phase: 'recording' | 'transcribing' | 'correcting' | 'inserting' | 'done' | 'cancelled' | 'error'
  code?: string
}

/** Phones and watches that serve as the microphone. */
export interface PhoneMicrophone {
  resolveDictationSource(settings: UserSettings, hasLocalInput: boolean): DictationSource
  deviceKind(deviceId: string): PhoneMicDeviceKind
  bindSession(binding: { sessionId: string; deviceId: string; captureId?: string }): void
  /** True when the device had already called off the capture that is being started on it. */
  consumeEarlyCancel(deviceId: string): boolean
  /** Without an id: the session had not been made yet. */
  noteSessionCancelled(sessionId?: string): void
  reportSessionOutcome(sessionId: string, report: PhonePhaseReport): void
}

/** How the runtime program names their microphones. */
const PHONE_AUDIO_DEVICE_PREFIX = 'phone:'

export function phoneAudioDeviceId(deviceId: string): string {
  return PHONE_AUDIO_DEVICE_PREFIX + deviceId
}

export function phoneDeviceIdFromAudioDevice(audioDeviceId: string): string | null {
  if (!audioDeviceId.startsWith(PHONE_AUDIO_DEVICE_PREFIX)) return null
  return audioDeviceId.slice(PHONE_AUDIO_DEVICE_PREFIX.length) || null
}
