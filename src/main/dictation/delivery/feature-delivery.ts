import type { TranscriptionResult } from '#shared/dictation/records'
import type { TextDestination } from '../../base/text-destination'
import type { DictationServices } from '../collaborators'
import { recordInHistory } from '../history-record'
import type { StoppedDictation } from '../stopped-dictation'
import type { Delivery } from './delivery'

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
  const deleteRecording = async () => {
    await services.recordings.deleteRecordingFile(sessionId)
  }
  return { afterwards: () => destination.take({ text, isCurrent, keepInHistory, deleteRecording }) }
}
