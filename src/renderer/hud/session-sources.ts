import type { DictationSession } from '#shared/dictation/records'
import { effectiveSessionState, type HudStatusSource } from '#shared/hud/status'
import type { AppSnapshot } from '#shared/snapshot/records'

/** The parts of the snapshot that the HUD shows. */
export type HudContent = HudStatusSource & Pick<AppSnapshot, 'settings' | 'phoneMic'>

export function selectHudContent(snapshot: AppSnapshot): HudContent {
  const { activeSession, hudNotice, sessionRejected, lastResult, retryablePolish, settings, phoneMic } =
    snapshot
  return { activeSession, hudNotice, sessionRejected, lastResult, retryablePolish, settings, phoneMic }
}

const PHONE_PREFIX = 'phone:'

/** The session whose microphone is open. `null` when there is none. */
export function recordingSession({ activeSession }: HudContent): DictationSession | null {
  if (activeSession?.captureBinding !== 'bound') return null
  const state = effectiveSessionState(activeSession)
  return state === 'recording' || state === 'starting' ? activeSession : null
}

/** The device that records instead of the computer's own microphone; `null` when there is none. */
export function remoteMicrophone({ activeSession, phoneMic }: HudContent): 'phone' | 'watch' | null {
  if (!activeSession) return null
  const { audioSource, audioDeviceId } = activeSession
  const deviceId = audioDeviceId.startsWith(PHONE_PREFIX) ? audioDeviceId.slice(PHONE_PREFIX.length) : ''
  if (audioSource !== 'phone' && !deviceId) return null
  const isWatch = phoneMic.devices.some(device => device.deviceId === deviceId && device.kind === 'watch')
  return isWatch ? 'watch' : 'phone'
}
