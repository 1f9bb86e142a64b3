// Starts dictations: checks that the user may dictate now, and ends a start that fails or takes too long.

import type { DictationSession, SessionPurpose } from '#shared/dictation/records'
import type { ClassifiedError } from '#shared/errors/classify'
import { currentDemoRevision, isDemoModeActive } from '../../base/demo-state'
import { getDesktop } from '../../base/desktop'
import { Dictation, SessionSupersededError } from '../../base/dictation'
import type { NoteEditStart } from '../../base/dictation-records'
import { classifyError } from '../../base/errors'
import { broadcastSessionSnapshot, cancelSession } from '../../base/host'
import { mt } from '../../base/language'
import { clearHudNotice, NOTICE_MS, showNoticeInHud } from '../../base/notices'
import { platformName } from '../../base/platform'
import { isAppQuitting } from '../../base/quitting'
import { liveSession } from '../../base/running-session'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { createStartupTelemetry } from '../startup-record'
import { failStart } from './failed-start'
import { hasUsableInputDevice, runSessionStart } from './run-session-start'
import { START_TIMEOUT_MESSAGE } from './start-errors'
import { phoneCaptureOf, type StartOptions, wantedAction } from './start-options'

export const SESSION_START_TIMEOUT_MS = 30_000

/** Starts a dictation. If one is already starting or running, this resolves to its session. */
export async function startSession(
  services: DictationServices,
  purpose: SessionPurpose = 'dictation',
  options: StartOptions = {},
): Promise<DictationSession> {
  const requestedAt = Date.now()
  // Refuse during a quit, after which nothing would close the microphone or unmute the speakers.
  if (isAppQuitting()) throw new SessionSupersededError()
  // Refuse while the screen is locked: a phone can request a dictation even then.
  if (getDesktop().power.isScreenLocked()) throw new SessionSupersededError()
  const demoRevision = currentDemoRevision()
  refuseInDemoMode(demoRevision)
  const { activeSession, dictation } = mainState
  if (dictation?.phase === 'cancelling' || (activeSession && !liveSession())) {
    dictation?.announceNext()
    await cancelSession()
  }
  const begun = sessionUnderWay()
  if (begun) return begun

  services.warm.dictationStarted()
  if (services.microphoneTest.isMicTestRunning) {
    await services.microphoneTest.endMicTest()
    refuseInDemoMode(demoRevision)
    const begunMeanwhile = sessionUnderWay()
    if (begunMeanwhile) return begunMeanwhile
  }
  refuseWithoutUser()
  if (!phoneCaptureOf(options)) refuseWithoutMicrophone(services)
  services.closeCapsule()
  clearHudNotice()
  return beginStart(services, requestedAt, purpose, options)
}

/** Starts a dictation that is an instruction for changing the text selected in the note editor. */
export function startEditSelectionSession(
  services: DictationServices,
  edit: NoteEditStart,
): Promise<DictationSession> {
  return startSession(services, 'edit-selection', edit)
}

function sessionUnderWay(): DictationSession | Promise<DictationSession> | null {
  const { activeSession, pendingHudSession, dictation } = mainState
  return activeSession ?? (pendingHudSession && dictation!.starting)
}

async function beginStart(
  services: DictationServices,
  requestedAt: number,
  purpose: SessionPurpose,
  options: StartOptions,
): Promise<DictationSession> {
  const dictation = new Dictation(createStartupTelemetry(requestedAt))
  mainState.dictation?.abort()
  mainState.dictation = dictation
  showThatItStarts(purpose, options)
  const { signal } = dictation
  const timeout = setTimeout(
    () => dictation.abort(new Error(mt(START_TIMEOUT_MESSAGE))),
    SESSION_START_TIMEOUT_MS,
  )
  const aborted = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason))
  })
  dictation.starting = Promise.race([aborted, runSessionStart(services, dictation, purpose, options)])
  try {
    return await dictation.starting
  } catch (error) {
    await failStart(services, dictation, error as Error)
    throw error
  } finally {
    clearTimeout(timeout)
    dictation.starting = null
  }
}

/** Shows the HUD immediately, before the slow steps of the start. */
function showThatItStarts(purpose: SessionPurpose, options: StartOptions): void {
  const now = new Date()
  const target = mainState.lastBroadcastedSnapshot?.target ?? mainState.activeTarget
  mainState.hudDismissedSessionId = null
  mainState.pendingHudSession = {
    captureBinding: 'pending',
    sessionId: `pending-${now.getTime()}`,
    startedAt: now.toISOString(),
    platform: platformName(),
    targetApp: target?.processName ?? 'Unknown App',
    audioDeviceId: 'pending',
    mode: 'both',
    trigger: 'click',
    state: 'starting',
    purpose,
    action: wantedAction(options) ?? 'insert',
    ...(phoneCaptureOf(options) && { audioSource: 'phone' }),
  }
  broadcastSessionSnapshot()
}

function refuseInDemoMode(revision: number): void {
  if (!isDemoModeActive() && currentDemoRevision() === revision) return
  refuse({ message: mt('演示模式下不可用'), category: 'generic', severity: 'transient' })
}

function refuseWithoutUser(): void {
  const auth = mainState.lastBroadcastedSnapshot?.auth
  if (!auth || auth.status === 'authenticated') return
  refuse(
    { message: mt('未登录，无法开始听写'), category: 'auth', severity: 'transient' },
    NOTICE_MS.dictationRefused,
  )
}

function refuseWithoutMicrophone({ phoneMic }: DictationServices): void {
  const settings = mainState.lastBroadcastedSnapshot?.settings
  const source = settings && phoneMic.resolveDictationSource(settings, hasUsableInputDevice())
  if (source?.kind === 'unavailable') refuse(classifyError({ code: source.code }), NOTICE_MS.dictationRefused)
}

function refuse(notice: ClassifiedError, duration?: number): never {
  showNoticeInHud({ kind: 'error', ...notice }, duration)
  throw new Error(notice.message)
}
