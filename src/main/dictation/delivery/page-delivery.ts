// One of our own pages asked for the text and does with it what it likes: it is neither inserted nor kept.
import type { TranscriptionResult } from '#shared/dictation/records'
import { sendEvent } from '../../base/requests'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { trackCompleted } from '../history-record'
import type { StoppedDictation } from '../stopped-dictation'
import type { Delivery } from './delivery'

/** The page waits for the answer to its stop. */
export async function handBack(
  services: DictationServices,
  { sessionId }: StoppedDictation,
  text: TranscriptionResult,
): Promise<Delivery> {
  await services.recordings.deleteRecordingFile(sessionId)
  const corrected = text.finalText !== text.rawText
  return { afterwards: async () => trackCompleted(services, text, corrected) }
}

/** It puts the text in the place of the selection. */
export function leaveToNoteEditor(
  services: DictationServices,
  { sessionId }: StoppedDictation,
  text: TranscriptionResult,
): Delivery {
  sendEvent(mainState.mainWindow, 'noteVoiceEditDone', { sessionId, text: text.finalText })
  return { lastResult: text, afterwards: async () => trackCompleted(services, text, true) }
}
