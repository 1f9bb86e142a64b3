import type { ClassifiedError } from '#shared/errors/classify'
import type { DictationServices } from '../collaborators'
import { recordFailure } from '../history-record'
import { releaseCaptureEarly } from '../sound/release-capture'
import type { StopMoment } from '../stopped-dictation'

/** Who hears this soon that it doesn't work has hardly begun to speak. */
const WORTH_KEEPING_MS = 2_000

/** Nobody will make a text of it any more, but the user has spoken: words and sound stay in the history. */
export async function endAbandonedCapture(
  services: DictationServices,
  interrupted: Pick<StopMoment, 'session' | 'spokenText'>,
  notice?: ClassifiedError,
): Promise<void> {
  const { runtime } = services
  const { sessionId, startedAt } = interrupted.session
  const hasHardlyBegun = Date.now() - Date.parse(startedAt) < WORTH_KEEPING_MS
  // A cancel would delete the recording.
  const end = () => runtime.stopSession(sessionId, { skipPolish: true }).catch(() => {})
  const isReleased = await releaseCaptureEarly(runtime, sessionId).stopped
  if (!isReleased) await end()
  // Not sooner: the first words may have come meanwhile.
  if (hasHardlyBegun && !interrupted.spokenText) return discardCapture(services, sessionId)
  await recordFailure(services, interrupted, notice)
  // Whatever the back end still says, nobody waits for it.
  if (isReleased) void end()
}

export async function discardCapture(
  { runtime, recordings }: DictationServices,
  sessionId: string,
): Promise<void> {
  await runtime.cancelSession(sessionId)
  // When its stream has ended by itself, the program keeps the recording.
  await recordings.deleteRecordingFile(sessionId)
}
