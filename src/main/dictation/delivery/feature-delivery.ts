import type { TranscriptionResult } from '#shared/dictation/records'
import { isAppQuitting } from '../../base/quitting'
import type { TextDestination } from '../../base/text-destination'
import type { DictationServices } from '../collaborators'
import { recordInHistory } from '../history-record'
import type { StoppedDictation } from '../stopped-dictation'
import type { Delivery } from './delivery'

export function giveToFeature(
  services: DictationServices,
  { dictation, sessionId, session }: StoppedDictation,
  { finalText: text, engine, latencyMs }: TranscriptionResult,
  destination: TextDestination,
): Delivery {
  // The history gets this text if the application crashes before the feature has used it.
  dictation.spokenText = text
  let kept: Promise<void> | null = null
  const keepInHistory = () => {
    kept ??= recordInHistory(services, {
      sessionId,
      state: 'done',
      rawText: text,
      finalText: text,
      model: engine,
      latencyMs,
      outputMode: 'correction',
      action: session.action,
    })
    return kept
  }
  return {
    ...(text && { undelivered: { dictation, session }, cutShort: keepInHistory }),
    async afterwards() {
      await destination.take({
        text,
        isCurrent: () => dictation.isCurrent() && !isAppQuitting(),
        keepInHistory,
      })
      if (!kept) await services.recordings.deleteRecordingFile(sessionId)
    },
  }
}
