// A request to dictate: who may, and what happens to it until it records or has failed.

import type { DictationSession, SessionPurpose } from '#shared/dictation/records'
import type { ClassifiedError } from '#shared/errors/classify'
import { currentDemoRevision, isDemoModeActive } from '../../base/demo-state'
import type { NoteEditStart } from '../../base/dictation-records'
import { classifyError } from '../../base/errors'
import { cancelSession } from '../../base/host'
import { mt } from '../../base/language'
import { clearHudNotice, showNoticeInHud } from '../../base/notices'
import { beginPendingHudSession } from '../../base/pending-session'
import { isAppQuitting } from '../../base/quitting'
import { liveSession, SessionSupersededError } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { cleanUpFailedStart } from './failed-start'
import { hasUsableInputDevice, runSessionStart } from './run-session-start'
import { beginStartAttempt, endStartAttempt } from './start-attempt'
import { START_TIMEOUT_MESSAGE } from './start-errors'
import { phoneCaptureOf, type StartOptions, wantedAction } from './start-options'

export const SESSION_START_TIMEOUT_MS = 30_000

const REFUSAL_NOTICE_MS = 3_000

/** Whoever asks while a dictation runs or starts gets that one. */
export async function startSession(
  services: DictationServices,
  purpose: SessionPurpose = 'dictation',
  options: StartOptions = {},
): Promise<DictationSession> {
  const requestedAt = Date.now()
  // It would open the microphone and silence the computer, and nobody would be left to undo that.
  if (isAppQuitting()) throw new SessionSupersededError()
  const demoRevision = currentDemoRevision()
  refuseInDemoMode(demoRevision)
  const { activeSession, cancelling } = mainState
  if (cancelling || (activeSession && !liveSession())) await cancelSession()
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

/** A spoken instruction for text that is selected in the note editor. */
export function startEditSelectionSession(
  services: DictationServices,
  edit: NoteEditStart,
): Promise<DictationSession> {
  return startSession(services, 'edit-selection', edit)
}

function sessionUnderWay(): DictationSession | Promise<DictationSession> | null {
  const { activeSession, pendingHudSession, startSessionPromise } = mainState
  return activeSession ?? (pendingHudSession && startSessionPromise)
}

async function beginStart(
  services: DictationServices,
  requestedAt: number,
  purpose: SessionPurpose,
  options: StartOptions,
): Promise<DictationSession> {
  const attempt = beginStartAttempt(requestedAt)
  const timeout = setTimeout(
    () => attempt.abort(new Error(mt(START_TIMEOUT_MESSAGE))),
    SESSION_START_TIMEOUT_MS,
  )
  beginPendingHudSession(purpose, {
    audioSource: phoneCaptureOf(options) && 'phone',
    action: wantedAction(options),
  })
  const starting = Promise.race([attempt.aborted, runSessionStart(services, attempt, purpose, options)])
  mainState.startSessionPromise = starting
  try {
    return await starting
  } catch (error) {
    await cleanUpFailedStart(services, attempt, error as Error)
    throw error
  } finally {
    clearTimeout(timeout)
    endStartAttempt(attempt)
    if (mainState.startSessionPromise === starting) mainState.startSessionPromise = null
  }
}

function refuseInDemoMode(revision: number): void {
  if (!isDemoModeActive() && currentDemoRevision() === revision) return
  refuse({ message: mt('演示模式下不可用'), category: 'generic', severity: 'transient' })
}

function refuseWithoutUser(): void {
  const auth = mainState.lastBroadcastedSnapshot?.auth
  if (!auth || auth.status === 'authenticated') return
  refuse({ message: mt('未登录，无法开始听写'), category: 'auth', severity: 'transient' }, REFUSAL_NOTICE_MS)
}

function refuseWithoutMicrophone({ phoneMic }: DictationServices): void {
  const settings = mainState.lastBroadcastedSnapshot?.settings
  const source = settings && phoneMic.resolveDictationSource(settings, hasUsableInputDevice())
  if (source?.kind === 'unavailable') refuse(classifyError({ code: source.code }), REFUSAL_NOTICE_MS)
}

function refuse(notice: ClassifiedError, duration?: number): never {
  showNoticeInHud({ kind: 'error', ...notice }, duration)
  throw new Error(notice.message)
}
