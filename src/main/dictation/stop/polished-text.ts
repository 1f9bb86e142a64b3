import type { TranscriptionResult } from '#shared/dictation/records'
import { removeFillerWords } from '#shared/text/transcript'
import { classifyError } from '../../base/errors'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { NOTICE_MS, showNoticeInHud } from '../../base/notices'
import { updateSession } from '../../base/running-session'
import { dismissHudSession } from '../../base/session-view'
import { mainState } from '../../base/state'
import { noticeMsOf } from '../backend/missing-model'
import { isRetryablePolishFailure, retryablePolishOf } from '../backend/retryable-polish'
import { polishFailed, type StoppedDictation } from '../stopped-dictation'

/**
 * Returns the polished text. If polishing has failed, returns the transcript without filler words, and offers
 * a retry if that can help.
 */
export function polishedText(stopped: StoppedDictation, spoken: TranscriptionResult): TranscriptionResult {
  const { sessionId, tokens, stream } = stopped
  updateSession({ state: tokens ? 'correcting' : 'inserting' })
  if (tokens) mainState.activePartialRawText = spoken.rawText
  broadcastSessionSnapshot()

  if (polishFailed(stopped)) {
    offerRetry(stopped, spoken.rawText)
    return { ...spoken, finalText: removeFillerWords(spoken.rawText) }
  }
  if (stream.full) {
    dismissHudSession(sessionId)
    broadcastSessionSnapshot()
  }
  return { ...spoken, finalText: stream.full || spoken.rawText }
}

function offerRetry({ dictation, stream, task }: StoppedDictation, transcript: string): void {
  const { wsClose, errorCode, errorCategory, errorDetails } = stream
  const code = errorCode ?? wsClose?.errorCode
  const category = errorCategory ?? wsClose?.category
  const details = errorDetails ?? wsClose?.details
  const notice =
    code || category
      ? classifyError({ code, category, details, preservedTranscript: true })
      : ({ message: mt('AI 整理失败'), category: 'config', severity: 'transient' } as const)
  const isRetryable = isRetryablePolishFailure(code, notice.category)
  mainState.retryablePolish = isRetryable ? retryablePolishOf(dictation, task, transcript) : null
  const staysLonger = notice.severity === 'terminal' || mainState.retryablePolish !== null
  showNoticeInHud({ kind: 'error', ...notice }, staysLonger ? noticeMsOf(code) : NOTICE_MS.unpolished)
}
