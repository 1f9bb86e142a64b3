// From the stop to the text: the runtime program is asked for it, what came is judged, and whoever the text is for
// gets it. After each wait the dictation may be over; then nothing more is touched.
import type { SessionTrigger, TranscriptionResult } from '#shared/dictation/records'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { cleanTranscriptLocally } from '#shared/text/transcript'
import type { SessionStopOptions } from '../../base/dictation-records'
import { classifyWsClose } from '../../base/errors'
import { broadcastSessionSnapshot, unregisterActionHotkeys } from '../../base/host'
import { clearHudNotice } from '../../base/notices'
import { mainState } from '../../base/state'
import { clearPartialTexts, updateActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { finishEmptyResult, finishWithoutTranscript } from './endings'
import { createFinish, type Finish, markStopMoment, type StopMoment } from './finish'
import { releaseCaptureEarly } from './release-capture'
import { classifyTranscript, hasWords } from './result-rules'
import { endWithFailure, fatalStopError, NOTHING_SAID, recoverOrFail } from './stop-recovery'
import { requestResult } from './stop-request'
import type { TextDestination } from './text-destination'

/** Null when the dictation ended without a text, or another one took its place. */
export async function finalizeSession<Result>(
  services: DictationServices,
  trigger: SessionTrigger,
  lifecycleToken: number,
  options: SessionStopOptions,
  destination: TextDestination<Result>,
): Promise<Result | null> {
  const { activeSession } = mainState
  if (!activeSession) return null
  const moment = markStopMoment(activeSession, lifecycleToken, options)
  unregisterActionHotkeys().catch(error => console.warn('[nuv] unregisterActionHotkeys failed', error))
  const capture = releaseCaptureEarly(services.runtime, activeSession.sessionId)
  updateActiveSession({ state: 'transcribing', trigger })
  if (mainState.hudNotice?.kind === 'info') clearHudNotice()
  broadcastSessionSnapshot()

  const finish = await readModes(services, moment)
  if (!finish.isCurrent()) return null
  keepWords(finish)
  // Only the polished text is shown from now on.
  if (finish.tokens) clearPartialTexts()
  const answer = await requestResult(services, finish, capture)
  if (!finish.isCurrent()) return null
  const heard = 'error' in answer ? await recoverOrFail(services, finish, answer.error) : answer.result
  return heard && judgeResult(services, finish, heard, destination)
}

async function readModes({ settings, signIn }: DictationServices, moment: StopMoment): Promise<Finish> {
  const [current, { accessToken, refreshToken }] = await Promise.all([
    settings.read().catch(() => DEFAULT_SETTINGS),
    signIn.read(),
  ])
  const tokens = accessToken ? { accessToken, refreshToken } : null
  return createFinish(moment, current, tokens, mainState.activeTarget)
}

/** Should the runtime program die before the text is in its place, this is what is left of it. */
function keepWords({ sessionId, spokenText }: Finish): void {
  mainState.heardBeforeStop = { sessionId, text: spokenText }
}

function judgeResult<Result>(
  services: DictationServices,
  finish: Finish,
  heard: TranscriptionResult,
  destination: TextDestination<Result>,
): Promise<Result | null> {
  const { stream, isWriting } = finish
  // Should it still fail, the history keeps what was recognised in the end.
  if (hasWords(heard.rawText)) finish.spokenText = heard.rawText
  keepWords(finish)
  const fatal = fatalStopError(finish)
  if (fatal) return endWithFailure(services, finish, fatal)
  const { wsClose } = stream
  if (wsClose?.reason === 'timeout') {
    const failure = { code: 'timeout', category: 'connection', allowRetry: true }
    return endWithFailure(services, finish, { failure, notice: classifyWsClose(wsClose) })
  }
  if (stream.errorCode === NOTHING_SAID) return finishEmptyResult(services, finish, heard)

  const rawText = cleanTranscriptLocally(heard.rawText, { fillerFilter: false, punctuationStyle: 'full' })
  const kind = classifyTranscript({
    cleanedText: rawText,
    audioActivityDetected: heard.audioActivityDetected,
    partialText: finish.spokenText,
  })
  // A text that was written stands for itself, whatever was recognised.
  const isSpoken = kind === 'success' || (isWriting && stream.full !== null)
  if (!isSpoken && kind === 'silence') return destination.takeSilence(services, finish, heard)
  if (!isSpoken) return finishWithoutTranscript(services, finish, heard)
  return destination.take(services, finish, { ...heard, rawText })
}
