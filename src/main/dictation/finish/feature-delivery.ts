import type { TranscriptionResult } from '#shared/dictation/records'
import { cleanTranscriptLocally } from '#shared/text/transcript'
import type { TextDestination } from '../../base/text-destination'
import type { DictationServices } from '../collaborators'
import type { Delivery } from './delivery'
import { recordInHistory } from './history-record'
import type { StoppedDictation } from './stopped-dictation'

/** Other features want what was said, with or without a polish. */
export function ownWords({ stream }: StoppedDictation, spoken: TranscriptionResult): TranscriptionResult {
  const finalText =
    stream.full?.trim() ||
    cleanTranscriptLocally(spoken.rawText, { fillerFilter: true, punctuationStyle: 'full' })
  return { ...spoken, finalText }
}

export function giveToFeature(
  services: DictationServices,
  { sessionId, session, isCurrent }: StoppedDictation,
  { finalText: text, engine, latencyMs }: TranscriptionResult,
  destination: TextDestination,
): Delivery {
  const keepInHistory = () =>
    recordInHistory(services, {
      sessionId,
      state: 'done',
      rawText: text,
      finalText: text,
      model: engine,
      latencyMs,
      outputMode: 'correction',
      action: session.action,
    })
  return { afterwards: () => destination.take({ text, isCurrent, keepInHistory }) }
}
