// The text of a dictation goes where the user wanted it: into the application in front of them, into a note, or back
// to whoever had asked for it.

import type { TranscriptionResult } from '#shared/dictation/records'
import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import type { UserSettings } from '#shared/settings/schema'
import { removeFillerWords } from '#shared/text/transcript'
import { classifyError } from '../../base/errors'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { showNoticeInHud } from '../../base/notices'
import { mainState } from '../../base/state'
import { dismissHudSession } from '../../hud/hud-session-view'
import { updateActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { endSession } from './endings'
import type { Finish } from './finish'
import { recordInHistory } from './history-record'
import { saveNote } from './note-commit'
import { wasCut } from './polish-state'
import { shouldRestoreForeground } from './result-rules'
import { isRetryablePolishFailure, retryablePolishOf } from './retryable-polish'
import { type Delivery, deliverText, endDelivered } from './text-delivery'

const PASSING_NOTICE_MS = 2_000

/** What was said is never lost: without a polish the transcript stands in for it. */
export async function commitDictation(
  services: DictationServices,
  finish: Finish,
  spoken: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { tokens, stream, session } = finish
  updateActiveSession({ state: tokens ? 'correcting' : 'inserting' })
  if (tokens) mainState.activePartialRawText = spoken.rawText
  broadcastSessionSnapshot()

  const hasFailed = tokens !== null && !stream.full && (stream.error !== null || wasCut(stream))
  const correctionFailed = hasFailed && !stream.accumulated
  if (hasFailed) offerRetry(finish, spoken.rawText)
  if (stream.full) {
    dismissHudSession(finish.sessionId)
    broadcastSessionSnapshot()
  }
  const text = stream.full || stream.accumulated || spoken.rawText
  const result = { ...spoken, finalText: correctionFailed ? removeFillerWords(text) : text }
  switch (session.action) {
    case 'composer':
      return handBack(services, finish, result)
    case 'note':
      return saveNote(services, finish, result, { correctionFailed })
    default:
      return insertDictation(services, finish, result, { correctionFailed })
  }
}

function offerRetry({ sessionId, stream, task }: Finish, transcript: string): void {
  const { wsClose, errorCode, errorCategory, errorDetails } = stream
  const code = errorCode ?? wsClose?.errorCode
  const category = errorCategory ?? wsClose?.category
  const details = errorDetails ?? wsClose?.details
  const notice =
    code || category
      ? classifyError({ code, category, details, preservedTranscript: true })
      : ({ message: mt('AI 整理失败'), category: 'config', severity: 'transient' } as const)
  const isRetryable = isRetryablePolishFailure(code, notice.category)
  mainState.retryablePolish = isRetryable ? retryablePolishOf(sessionId, task, transcript) : null
  const staysLonger = notice.severity === 'terminal' || mainState.retryablePolish !== null
  showNoticeInHud({ kind: 'error', ...notice }, staysLonger ? undefined : PASSING_NOTICE_MS)
}

/** One of our own pages asked for the text: it is neither inserted nor kept. */
async function handBack(
  services: DictationServices,
  finish: Finish,
  result: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { sessionId, isCurrent } = finish
  await services.recordings.deleteRecordingFile(sessionId)
  finish.releaseMute()
  if (!isCurrent()) return null
  mainState.lastResult = null
  endSession(services, finish, { phase: 'done' })
  services.telemetry.trackSessionComplete({
    durationMs: result.latencyMs,
    engine: result.engine,
    hadCorrection: result.finalText !== result.rawText,
    state: 'done',
  })
  broadcastSessionSnapshot()
  return result
}

async function insertDictation(
  services: DictationServices,
  finish: Finish,
  result: TranscriptionResult,
  { correctionFailed }: { correctionFailed: boolean },
): Promise<TranscriptionResult | null> {
  const delivery = await deliverText(services, finish, result)
  if (!delivery) return null
  if (delivery.applied && result.finalText.trim()) await sendIfWanted(services, finish, delivery)
  if (!finish.isCurrent()) return null
  endDelivered(services, finish, result, delivery)
  finish.releaseMute()

  const { sessionId, rawText, finalText, engine, latencyMs } = result
  const { error, target } = delivery
  recordInHistory(services, {
    sessionId,
    target,
    state: error ? 'error' : 'done',
    rawText,
    finalText: renderNoteMarkdown(finalText),
    corrected: finalText !== rawText,
    model: engine,
    latencyMs,
    error,
    correctionFailed,
    action: finish.session.action === 'translate' ? 'translate' : 'insert',
  }).catch(failed => console.error('[nuv] dictation session finalize failed', failed))
  return result
}

/** In the applications that the user named, a dictated message is sent off at once. */
async function sendIfWanted(
  { runtime }: DictationServices,
  { settings, options }: Finish,
  { target }: Delivery,
): Promise<void> {
  const allowedBundleIds = autoSendTargets(settings)
  if (allowedBundleIds.length === 0) return
  try {
    const { ok, submitted } = await runtime.submit({
      allowedBundleIds,
      focusSnapshot: target.focusToken,
      expectedBundleId: target.bundleId,
      restoreForegroundAfterSubmit: shouldRestoreForeground(options),
    })
    if (!ok || !submitted) console.warn('[nuv] auto-send submit was rejected')
  } catch (error) {
    console.warn('[nuv] auto-send submit failed', error)
  }
}

function autoSendTargets({ autoSend }: UserSettings): string[] {
  return autoSend.enabled ? autoSend.apps.map(app => app.identifier) : []
}
