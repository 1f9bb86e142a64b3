// One of our own pages asked for the text and puts it into its place itself.
import type { TranscriptionResult } from '#shared/dictation/records'
import { sendEvent } from '../../base/requests'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { recordText, trackCompleted } from '../history-record'
import type { StoppedDictation } from '../stopped-dictation'
import type { Delivery } from './delivery'

/** The page waits for the answer to its stop, and does with the text what it likes: it isn't kept. */
export async function handBack(
  services: DictationServices,
  { sessionId }: StoppedDictation,
  text: TranscriptionResult,
): Promise<Delivery> {
  await services.recordings.deleteRecordingFile(sessionId)
  const corrected = text.finalText !== text.rawText
  return { afterwards: async () => trackCompleted(services, text, corrected) }
}

/** The text takes the place of the selection. */
export function leaveToNoteEditor(
  services: DictationServices,
  stopped: StoppedDictation,
  text: TranscriptionResult,
): Delivery {
  const { sessionId } = stopped
  sendEvent(mainState.mainWindow, 'noteVoiceEditDone', { sessionId, text: text.finalText })
  return { lastResult: text, afterwards: () => recordText(services, stopped, text, { error: null }) }
}
