// Turns a stopped dictation into text: requests the result from the runtime program, checks it and delivers
// it. The dictation can be cancelled or replaced during any `await`. After that, its steps no longer change
// the state.
import type { SessionTrigger, TranscriptionResult } from '#shared/dictation/records'
import { cleanTranscriptLocally } from '#shared/text/transcript'
import { classifyWsClose } from '../../base/errors'
import { broadcastSessionSnapshot } from '../../base/host'
import { clearHudNotice } from '../../base/notices'
import { updateSession } from '../../base/running-session'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { deliver } from '../delivery/deliver'
import { clearPartialTexts } from '../ending/end-dictation'
import { finishEmptyResult, finishSilence, finishWithoutTranscript } from '../ending/without-text'
import { releaseCaptureEarly } from '../sound/release-capture'
import type { StopMoment, StoppedDictation } from '../stopped-dictation'
import { makeText } from './make-text'
import { prepareStoppedDictation } from './prepare-stopped-dictation'
import { classifyTranscript, hasWords } from './result-rules'
import { endWithFailure, fatalStopError, NOTHING_SAID, recoverOrFail } from './stop-recovery'
import { requestResult } from './stop-request'

/**
 * Resolves to the delivered text. `null` when there is none, when a feature took it, or when the dictation
 * was cancelled or replaced.
 */
export async function finalizeSession(
  services: DictationServices,
  moment: StopMoment,
  trigger: SessionTrigger,
): Promise<TranscriptionResult | null> {
  const { dictation } = moment
  const capture = releaseCaptureEarly(services.runtime, dictation)
  updateSession({ state: 'transcribing', trigger })
  if (mainState.hudNotice?.kind === 'info') clearHudNotice()
  broadcastSessionSnapshot()

  const stopped = await prepareStoppedDictation(services, moment)
  if (!dictation.isCurrent()) return null
  // Remove the recognised text: pages show only the polished one from now on.
  if (stopped.tokens) clearPartialTexts()
  const answer = await requestResult(services, stopped, capture)
  if (!dictation.isCurrent()) return null
  if ('result' in answer) return judgeResult(services, stopped, answer.result)
  const recovered = await recoverOrFail(services, stopped, answer.error)
  return recovered && judgeResult(services, recovered.stopped, recovered.heard)
}

async function judgeResult(
  services: DictationServices,
  stopped: StoppedDictation,
  heard: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { dictation, stream, isWriting, destination } = stopped
  // If the dictation still fails, this final transcript is saved in the history.
  if (hasWords(heard.rawText)) dictation.spokenText = heard.rawText
  const fatal = fatalStopError(stopped)
  if (fatal) return endWithFailure(services, stopped, fatal)
  const { wsClose } = stream
  if (wsClose?.reason === 'timeout' && !stream.asrDone) {
    const failure = { code: 'timeout', category: 'connection', allowRetry: true }
    return endWithFailure(services, stopped, { failure, notice: classifyWsClose(wsClose) })
  }
  // A feature that takes the text also gets an empty one, and handles it itself.
  const saidNothing = stream.errorCode === NOTHING_SAID
  if (saidNothing && !destination) return finishEmptyResult(services, stopped, heard)

  const rawText = cleanTranscriptLocally(heard.rawText, { fillerFilter: false, punctuationStyle: 'full' })
  const kind = classifyTranscript({
    cleanedText: rawText,
    audioActivityDetected: heard.audioActivityDetected,
    partialText: dictation.spokenText,
  })
  // A text that the back end wrote from an instruction is used even if the transcript is empty.
  const isSpoken = !saidNothing && (kind === 'success' || (isWriting && stream.full !== null))
  if (!isSpoken && !saidNothing && kind === 'empty-asr-error') {
    return finishWithoutTranscript(services, stopped, heard)
  }
  if (!isSpoken && !destination) return finishSilence(services, stopped, heard)
  const text = await makeText(services, stopped, { ...heard, rawText: isSpoken ? rawText : '' })
  return text && deliver(services, stopped, text)
}
