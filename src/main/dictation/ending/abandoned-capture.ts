// Saves or deletes the recording of a dictation that ends without a text.
import type { ClassifiedError } from '#shared/errors/classify'
import { endsWithin } from '../../base/ends-within'
import { liveSession, runningDictation } from '../../base/running-session'
import type { DictationServices } from '../collaborators'
import { type Interrupted, recordFailure } from '../history-record'
import { releaseCaptureEarly } from '../sound/release-capture'

/** A dictation that ends this soon has hardly begun: it is deleted, unless speech was recognised. */
const WORTH_KEEPING_MS = 2_000

/**
 * Time to wait for the last sentence, which may still be being recognised when the dictation is cancelled.
 */
const LAST_WORDS_MS = 3_000

/**
 * The running dictation. `null` when there is none, before its microphone is open, when a cancel has
 * discarded it, or when it has failed: then it is saved in the history anyway.
 */
export function interruptedDictation(): Interrupted | null {
  const dictation = runningDictation()
  const session = liveSession()
  return session && dictation && !dictation.isDiscarded ? { dictation, session } : null
}

/**
 * Ends a dictation without a text, and saves its recording and the recognised words in the history. If it had
 * hardly begun, it is deleted instead.
 */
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
  // Stop the session instead of cancelling it, since a cancel would delete the recording.
  const isOver = runtime.stopSession(sessionId, { skipPolish: true }).catch(() => {})
  if (!isReleased) await isOver
  else if (state !== 'starting')
    await endsWithin(LAST_WORDS_MS, Promise.race([isOver, dictation.nextAnnounced]))
  if (hasHardlyBegun && !dictation.spokenText) return discardCapture(services, sessionId)
  await recordFailure(services, interrupted, notice)
}

export async function discardCapture(
  { runtime, recordings }: DictationServices,
  sessionId: string,
): Promise<void> {
  await runtime.cancelSession(sessionId)
  // Delete the recording here, too: the cancel keeps it if the speech stream had already ended by itself.
  await recordings.deleteRecordingFile(sessionId)
}
