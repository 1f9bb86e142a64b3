// Delivers the text to a page of the application, which puts it into a field or a note itself.
import type { TranscriptionResult } from '#shared/dictation/records'
import { sendEvent } from '../../base/requests'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { recordText, trackCompleted } from '../history-record'
import type { StoppedDictation } from '../stopped-dictation'
import type { Delivery } from './delivery'

/** Deletes the recording: the page gets the text as the answer to its stop request, and nothing is saved. */
export async function handBack(
  services: DictationServices,
  { sessionId }: StoppedDictation,
  text: TranscriptionResult,
): Promise<Delivery> {
  await services.recordings.deleteRecordingFile(sessionId)
  const corrected = text.finalText !== text.rawText
  return { afterwards: async () => trackCompleted(services, text, corrected) }
}

/** Sends the text to the note editor, where the user can accept it in place of the selected text. */
export function leaveToNoteEditor(
  services: DictationServices,
  stopped: StoppedDictation,
  text: TranscriptionResult,
): Delivery {
  const { sessionId } = stopped
  sendEvent(mainState.mainWindow, 'noteVoiceEditDone', { sessionId, text: text.finalText })
  return { lastResult: text, afterwards: () => recordText(services, stopped, text, { error: null }) }
}
