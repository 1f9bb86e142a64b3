// Turns the transcript into the text that the user wants: polished, written by instruction, or as spoken.
import type { TranscriptionResult } from '#shared/dictation/records'
import { cleanTranscriptLocally } from '#shared/text/transcript'
import type { DictationServices } from '../collaborators'
import type { StoppedDictation } from '../stopped-dictation'
import { polishedText } from './polished-text'
import { hasWords } from './result-rules'
import { writtenText } from './written-text'

/** Makes the final text of a dictation. `null` when there is none: then the dictation has already ended. */
export async function makeText(
  services: DictationServices,
  stopped: StoppedDictation,
  spoken: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  if (stopped.destination) return ownWords(stopped, spoken)
  return stopped.isWriting ? writtenText(services, stopped, spoken) : polishedText(stopped, spoken)
}

/** The text for a feature: corrected if polishing worked, otherwise the transcript without filler words. */
function ownWords({ stream }: StoppedDictation, spoken: TranscriptionResult): TranscriptionResult {
  const text =
    stream.full?.trim() ||
    cleanTranscriptLocally(spoken.rawText, { fillerFilter: true, punctuationStyle: 'full' })
  return { ...spoken, finalText: hasWords(text) ? text : '' }
}
