// The ways in which a stopped dictation ends without a text.
import { setTimeout as delay } from 'node:timers/promises'
import type { TranscriptionResult } from '#shared/dictation/records'
import type { ClassifiedError } from '#shared/errors/classify'
import { isSessionLimitCode } from '#shared/errors/classify'
import { classifyError } from '../../base/errors'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { showNoticeInHud } from '../../base/notices'
import { sendEvent } from '../../base/requests'
import { sessionLifecycleSignal } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import { clearActiveSession, clearPartialTexts, endSession, updateActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { recordFailure, recordInHistory } from '../history-record'
import type { StoppedDictation } from '../stopped-dictation'
import { isRetryableWriteFailure, retryablePolishOf } from './retryable-polish'

const ERROR_STATE_MS = 1_500
const EMPTY_NOTICE_MS = 2_500
const NO_TRANSCRIPT_NOTICE_MS = 3_000

/** Something went wrong. What was said stays in the history, with its sound. */
export async function failDictation(
  services: DictationServices,
  dictation: StoppedDictation,
  notice?: ClassifiedError,
): Promise<null> {
  dictation.releaseMute()
  if (!dictation.isCurrent()) return null
  const { sessionId } = dictation
  mainState.retryablePolish = null
  if (notice) {
    if (dictation.isNoteEdit) tellNoteEditor(dictation, notice)
    showNoticeInHud({ kind: 'error', ...notice })
  }
  void recordFailure(services, dictation, notice)
  services.phoneMic.reportSessionOutcome(sessionId, { phase: 'error', code: 'failed' })
  if (mainState.activeSession) {
    updateActiveSession({ state: 'error' })
    clearPartialTexts()
    broadcastSessionSnapshot()
    await delay(ERROR_STATE_MS, undefined, { signal: sessionLifecycleSignal() }).catch(() => {})
    if (!dictation.isCurrent()) return null
  }
  clearActiveSession()
  broadcastSessionSnapshot()
  return null
}

/** Why a text was not written. */
export interface WritingFailure {
  code?: string
  category?: string
  details?: unknown
  httpStatus?: number
  /** For what happened here and not in the back end: the message itself. */
  says?: string
  kind?: 'info' | 'error'
  /** What the phone is told. */
  outcome?: 'empty' | 'failed'
  /** The back end may be asked again, unless the code forbids it. */
  allowRetry?: boolean
}

export async function failWritingSession(
  services: DictationServices,
  dictation: StoppedDictation,
  failure: WritingFailure,
): Promise<null> {
  dictation.releaseMute()
  if (!dictation.isCurrent()) return null
  const { sessionId, isNoteEdit, task } = dictation
  const { code, kind = 'error', outcome = 'failed', allowRetry = false } = failure
  const notice = writingNotice(dictation, failure)
  const isRetryable = allowRetry && !isNoteEdit && isRetryableWriteFailure(code)
  mainState.retryablePolish = isRetryable ? retryablePolishOf(sessionId, task, '') : null
  if (outcome === 'failed') void recordFailure(services, dictation, notice)
  endSession(services, dictation, { phase: 'error', code: outcome })

  if (isNoteEdit) tellNoteEditor(dictation, notice, code)
  if (!isNoteEdit || isSessionLimitCode(code)) showNoticeInHud({ kind, ...notice })
  broadcastSessionSnapshot()
  return null
}

function writingNotice(dictation: StoppedDictation, failure: WritingFailure): ClassifiedError {
  const { code, category, httpStatus, says } = failure
  if (says) return { ...classifyError({ category }), message: says }
  if (code || category || httpStatus) return classifyError(failure)
  const message = mt(dictation.task.selectedText ? 'AI 改写失败' : 'AI 写作失败')
  return { message, category: 'config', severity: 'transient' }
}

/** There were words, but nothing in them that a text could be made of. */
export async function finishEmptyResult(
  services: DictationServices,
  dictation: StoppedDictation,
  heard?: TranscriptionResult,
): Promise<null> {
  dictation.releaseMute()
  if (!dictation.isCurrent()) return null
  const code = 'polish_no_effective_content'
  const notice = classifyError({ code, category: dictation.stream.errorCategory })
  mainState.lastResult = null
  endSession(services, dictation, { phase: 'error', code: 'empty' })
  if (heard) {
    const { latencyMs: durationMs, engine } = heard
    services.telemetry.trackSessionComplete({ durationMs, engine, hadCorrection: false, state: 'error' })
  }
  if (dictation.isNoteEdit) tellNoteEditor(dictation, notice, code)
  else showNoticeInHud({ kind: 'info', ...notice }, EMPTY_NOTICE_MS)
  broadcastSessionSnapshot()
  return null
}

/** Nobody said anything: there is nothing to tell or to keep. */
export async function finishSilence(services: DictationServices, dictation: StoppedDictation): Promise<null> {
  if (dictation.isNoteEdit) {
    const failure = { says: mt('未识别到指令'), category: 'generic', kind: 'info', outcome: 'empty' } as const
    return failWritingSession(services, dictation, failure)
  }
  dictation.releaseMute()
  mainState.lastResult = null
  endSession(services, dictation, { phase: 'error', code: 'empty' })
  broadcastSessionSnapshot()
  return null
}

/** Somebody spoke, and no words came of it. */
export async function finishWithoutTranscript(
  services: DictationServices,
  dictation: StoppedDictation,
  heard: TranscriptionResult,
): Promise<null> {
  const message = mt('识别失败，未收到转写结果')
  if (dictation.isNoteEdit) {
    return failWritingSession(services, dictation, { says: message, category: 'connection' })
  }
  dictation.releaseMute()
  mainState.lastResult = null
  endSession(services, dictation, { phase: 'error', code: 'failed' })
  const notice = { kind: 'error', message, category: 'connection', severity: 'transient' } as const
  showNoticeInHud(notice, NO_TRANSCRIPT_NOTICE_MS)

  const { sessionId, session, spokenText } = dictation
  recordInHistory(services, {
    sessionId,
    state: 'error',
    rawText: spokenText,
    finalText: '',
    model: heard.engine,
    latencyMs: heard.latencyMs,
    error: message,
    action: session.action,
  }).catch(error => console.error('[nuv] empty-asr dictation finalize failed', error))
  return null
}

function tellNoteEditor(
  { sessionId }: StoppedDictation,
  { message, category }: ClassifiedError,
  code?: string,
): void {
  const error = { sessionId, message, category, ...(code && { code }) }
  sendEvent(mainState.mainWindow, 'noteVoiceEditError', error)
}
