// Opens the microphone of a dictation: that of the computer, of a phone or of a watch.
import type { DictationSession } from '#shared/dictation/records'
import type { CaptureRequest } from '#shared/runtime/requests'
import type { UserSettings } from '#shared/settings/schema'
import { type Dictation, isSessionSuperseded, SessionSupersededError } from '../../base/dictation'
import { broadcastSessionSnapshot } from '../../base/host'
import { mainLog } from '../../base/log'
import { type DictationSource, phoneAudioDeviceId } from '../../base/phone-microphone'
import { updateSession } from '../../base/running-session'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { markStartupFailed } from '../startup-record'
import { ensureMicrophoneAccess } from './microphone-access'
import { phoneCodeForDevice, phoneErrorCodeOf } from './phone-errors'
import { CaptureStartError } from './start-errors'

export type UsableSource = Exclude<DictationSource, { kind: 'unavailable' }>
type PhoneSource = Extract<DictationSource, { kind: 'phone' }>

interface CapturePlan {
  source: UsableSource
  /** Whether the computer's own microphone may be used if the phone isn't connected. */
  mayFallBack: boolean
  localDeviceId: string
  settings: UserSettings
}

interface OpenedCapture {
  session: DictationSession
  /** The microphone that was opened: the computer's own if the phone wasn't connected. */
  source: UsableSource
}

export async function openCapture(
  services: DictationServices,
  dictation: Dictation,
  { source, mayFallBack, localDeviceId, settings }: CapturePlan,
): Promise<OpenedCapture> {
  const request = { mode: 'both', language: settings.speechLanguage } as const
  try {
    if (source.kind === 'phone') {
      const { deviceId, captureId } = source
      const phoneRequest = {
        ...request,
        audioDeviceId: phoneAudioDeviceId(deviceId),
        phoneCaptureId: captureId,
      }
      const session = await capture(services, dictation, phoneRequest).catch(error => {
        const failure = phoneCaptureFailure(services, source, error)
        if (mayFallBack && isPhoneMissing(failure)) return null
        throw failure
      })
      if (session) return { session, source }
      mainLog('[nuv] phone microphone unavailable at start; falling back to the Mac microphone', 'warn')
      showLocalSource()
      await ensureMicrophoneAccess()
      dictation.assertCurrent()
    }
    const session = await capture(services, dictation, { ...request, audioDeviceId: localDeviceId })
    return { session, source: source.kind === 'phone' ? { kind: 'local', phoneOffline: true } : source }
  } catch (error) {
    markStartupFailed(
      services.telemetry,
      dictation.startup,
      isSessionSuperseded(error) ? 'cancelled' : 'runtime',
    )
    throw error
  }
}

async function capture(
  { runtime }: DictationServices,
  dictation: Dictation,
  request: CaptureRequest,
): Promise<DictationSession> {
  await mainState.previousCaptureStart
  dictation.assertCurrent()
  dictation.startup.runtimeStartCalledAt ??= Date.now()
  const starting = runtime.startSession(request)
  mainState.previousCaptureStart = starting
    .then(({ sessionId }) => (dictation.isCurrent() ? undefined : runtime.cancelSession(sessionId)))
    .catch(() => {})
  const session = await starting
  if (!dictation.isCurrent()) throw new SessionSupersededError()
  return session
}

function phoneCaptureFailure({ phoneMic }: DictationServices, source: PhoneSource, error: Error): Error {
  const code = phoneErrorCodeOf(error.message)
  const isCancelled =
    code === 'phone_cancelled' ||
    (code === 'phone_unavailable' && phoneMic.consumeEarlyCancel(source.deviceId))
  if (isCancelled) return new SessionSupersededError()
  return code ? new CaptureStartError(phoneCodeForDevice(code, source.deviceKind), error) : error
}

function isPhoneMissing(error: Error): boolean {
  return error instanceof CaptureStartError && /^(phone|watch)_unavailable$/.test(error.code)
}

function showLocalSource(): void {
  if (mainState.pendingHudSession?.audioSource !== 'phone') return
  updateSession({ audioSource: undefined })
  broadcastSessionSnapshot()
}
