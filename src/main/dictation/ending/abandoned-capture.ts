// What is left of a dictation that nobody will make a text of any more.
import type { ClassifiedError } from '#shared/errors/classify'
import { endsWithin } from '../../base/ends-within'
import { liveSession, runningDictation } from '../../base/running-session'
import type { DictationServices } from '../collaborators'
import { type Interrupted, recordFailure } from '../history-record'
import { releaseCaptureEarly } from '../sound/release-capture'

/** Who hears this soon that it doesn't work has hardly begun to speak. */
const WORTH_KEEPING_MS = 2_000

/** The last sentence is still being read when the key is pressed twice. */
const LAST_WORDS_MS = 3_000

/** Null when there is none, or none that the history still wants. It has those that have ended. */
export function interruptedDictation(): Interrupted | null {
  const dictation = runningDictation()
  const session = liveSession()
  return session && dictation && !dictation.isGivenUp ? { dictation, session } : null
}

/** The user has spoken: words and sound stay in the history. */
export async function keepAbandonedCapture(
  services: DictationServices,
  interrupted: Interrupted,
  notice?: ClassifiedError,
): Promise<void> {
  const { runtime } = services
  const { dictation, session } = interrupted
  const { sessionId, startedAt, state } = session
  const hasHardlyBegun = Date.now() - Date.parse(startedAt) < WORTH_KEEPING_MS
  const isReleased = await releaseCaptureEarly(runtime, dictation).stopped
  if (isReleased && hasHardlyBegun && state === 'starting') return discardCapture(services, sessionId)
  // A cancel would delete the recording.
  const isOver = runtime.stopSession(sessionId, { skipPolish: true }).catch(() => {})
  if (!isReleased) await isOver
  else if (state !== 'starting') await endsWithin(LAST_WORDS_MS, Promise.race([isOver, dictation.madeWay]))
  if (hasHardlyBegun && !dictation.spokenText) return discardCapture(services, sessionId)
  await recordFailure(services, interrupted, notice)
}

export async function discardCapture(
  { runtime, recordings }: DictationServices,
  sessionId: string,
): Promise<void> {
  await runtime.cancelSession(sessionId)
  // When its stream has ended by itself, the program keeps the recording.
  await recordings.deleteRecordingFile(sessionId)
}
