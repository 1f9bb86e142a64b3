// What the user wanted of the words: the same in good order, something written by them, or just what was said.
import type { TranscriptionResult } from '#shared/dictation/records'
import { cleanTranscriptLocally } from '#shared/text/transcript'
import type { DictationServices } from '../collaborators'
import type { StoppedDictation } from '../stopped-dictation'
import { polishedText } from './polished-text'
import { hasWords } from './result-rules'
import { writtenText } from './written-text'

/** Null when the dictation has failed and ended. */
export async function makeText(
  services: DictationServices,
  stopped: StoppedDictation,
  spoken: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  if (stopped.destination) return ownWords(stopped, spoken)
  return stopped.isWriting ? writtenText(services, stopped, spoken) : polishedText(stopped, spoken)
}

/** Other features want what was said, with or without a polish. */
function ownWords({ stream }: StoppedDictation, spoken: TranscriptionResult): TranscriptionResult {
  const text =
    stream.full?.trim() ||
    cleanTranscriptLocally(spoken.rawText, { fillerFilter: true, punctuationStyle: 'full' })
  return { ...spoken, finalText: hasWords(text) ? text : '' }
}
