// Who gets the text of a stopped dictation. Every other ending is the same for all.
import type { TranscriptionResult } from '#shared/dictation/records'
import { cleanTranscriptLocally } from '#shared/text/transcript'
import type { DictatedText } from '../../base/dictation-records'
import { broadcastSessionSnapshot } from '../../base/host'
import type { DictationServices } from '../collaborators'
import { commitDictation } from './commit'
import { endSession, finishSilence } from './endings'
import type { Finish } from './finish'
import { recordInHistory } from './history-record'
import { finishWriting } from './writing-finish'

/** Each ends the session. */
export interface TextDestination<Result> {
  /**
   * Null when there is no result to hand back, as when finishWriting finds the dictation cancelled
   * or replaced.
   */
  take(services: DictationServices, finish: Finish, spoken: TranscriptionResult): Promise<Result | null>
  /** Nobody said anything. */
  takeSilence(services: DictationServices, finish: Finish, heard: TranscriptionResult): Promise<Result | null>
}

/** As the action of the dictation says. */
export const whereverItIsMeantToGo: TextDestination<TranscriptionResult> = {
  take: (services, finish, spoken) =>
    finish.isWriting ? finishWriting(services, finish, spoken) : commitDictation(services, finish, spoken),
  takeSilence: finishSilence,
}

/**
 * Hands the text back to the caller and inserts nothing. The history gets an entry only if the
 * receiver calls keepInHistory.
 */
export const anotherFeature: TextDestination<DictatedText> = {
  async take(services, finish, spoken) {
    const { stream, isCurrent, session, sessionId } = finish
    // A polished text that is missing or blank gives way to the recognised words, cleaned locally.
    // That is why it says || and not ??.
    const text =
      stream.full?.trim() ||
      cleanTranscriptLocally(spoken.rawText, { fillerFilter: true, punctuationStyle: 'full' })
    finish.releaseMute()
    endSession(services, finish, { phase: 'done' })
    broadcastSessionSnapshot()
    return {
      text,
      isCurrent,
      // Raw and final text are both the text handed over, so the entry matches what the feature
      // received.
      keepInHistory: () =>
        recordInHistory(services, {
          sessionId,
          state: 'done',
          rawText: text,
          finalText: text,
          model: spoken.engine,
          latencyMs: spoken.latencyMs,
          outputMode: 'correction',
          action: session.action,
        }),
    }
  },
  // Silence takes the same road, so the feature still gets an answer and the session ends in the
  // same way. Engine and latency stay those of the recognition.
  takeSilence: (services, finish, heard) => anotherFeature.take(services, finish, { ...heard, rawText: '' }),
}
