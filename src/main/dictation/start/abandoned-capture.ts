import type { DictationSession } from '#shared/dictation/records'
import type { ClassifiedError } from '#shared/errors/classify'
import type { DictationServices } from '../collaborators'
import { recordFailure } from '../history-record'
import { releaseCaptureEarly } from '../sound/release-capture'

/** Who hears this soon that it doesn't work has hardly begun to speak. */
const WORTH_KEEPING_MS = 2_000

/** The back end never listened, but the user has spoken: what was recorded until now stays in the history. */
export async function endAbandonedCapture(
  services: DictationServices,
  session: DictationSession,
  notice: ClassifiedError,
): Promise<void> {
  const { runtime } = services
  const { sessionId, startedAt, selectionSource } = session
  const isWorthKeeping = Date.now() - Date.parse(startedAt) >= WORTH_KEEPING_MS
  if (!isWorthKeeping || selectionSource === 'note-editor') return discardCapture(services, sessionId)
  // A cancel would delete the recording.
  const end = () => runtime.stopSession(sessionId, { skipPolish: true }).catch(() => {})
  const isReleased = await releaseCaptureEarly(runtime, sessionId).stopped
  if (!isReleased) await end()
  await recordFailure(services, { session, spokenText: '' }, notice)
  if (isReleased) await end()
}

export async function discardCapture(
  { runtime, recordings }: DictationServices,
  sessionId: string,
): Promise<void> {
  await runtime.cancelSession(sessionId)
  // When its stream has ended by itself, the program keeps the recording.
  await recordings.deleteRecordingFile(sessionId)
}
