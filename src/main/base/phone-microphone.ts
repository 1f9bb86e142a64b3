// The interface between dictations and the phones and watches that can record them.
import type { PhoneMicDeviceKind } from '#shared/phone-mic/records'
import type { UserSettings } from '#shared/settings/schema'

/** Where the sound of a dictation comes from. */
export type DictationSource =
  /** `phoneOffline`: a phone or watch is paired, but none can be used now. */
  | { kind: 'local'; phoneOffline?: boolean }
  | { kind: 'phone'; deviceId: string; deviceKind: PhoneMicDeviceKind; captureId?: string }
  /** No microphone that the settings allow can record now. `code` is that of the error shown to the user. */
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
  /**
   * Returns whether the recording that was to start on the phone or watch was already cancelled there. True
   * only once.
   */
  consumeEarlyCancel(deviceId: string): boolean
  /**
   * Called when a dictation is cancelled on the computer. `sessionId` is undefined when the session didn't
   * exist yet.
   */
  noteSessionCancelled(sessionId?: string): void
  reportSessionOutcome(sessionId: string, report: PhonePhaseReport): void
}

/** Prefix of the runtime program's ids for the microphones of phones and watches. */
const PHONE_AUDIO_DEVICE_PREFIX = 'phone:'

export function phoneAudioDeviceId(deviceId: string): string {
  return PHONE_AUDIO_DEVICE_PREFIX + deviceId
}

export function phoneDeviceIdFromAudioDevice(audioDeviceId: string): string | null {
  if (!audioDeviceId.startsWith(PHONE_AUDIO_DEVICE_PREFIX)) return null
  return audioDeviceId.slice(PHONE_AUDIO_DEVICE_PREFIX.length) || null
}
