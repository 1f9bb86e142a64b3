import type { TranscriptionResult } from '#shared/dictation/records'
import { mt } from '../../base/language'
import { type PolishStreamState, wasCut } from '../backend/polish-state'
import type { DictationServices } from '../collaborators'
import type { StoppedDictation } from '../stopped-dictation'
import { failWritingSession, finishEmptyResult, type WritingFailure } from './endings'
import { polishedText } from './polished-text'

/** The back end wrote a text by what was said, or wrote a selection anew. Only a whole one is taken. */
export async function writtenText(
  services: DictationServices,
  dictation: StoppedDictation,
  spoken: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { tokens, session, stream, task } = dictation
  const isSelectionEdit = session.purpose === 'edit-selection'
  if (!tokens) return failWritingSession(services, dictation, { code: 'unauthorized' })
  if (isSelectionEdit && !task.selectedText) {
    return failWritingSession(services, dictation, { says: mt('选区已丢失'), category: 'config' })
  }
  const failure = failureOf(stream)
  // Where nobody can write, the words themselves may be what was wanted. A selection keeps its text.
  if (failure?.code === 'polish_needs_language_model' && !task.selectedText) {
    return polishedText(dictation, spoken)
  }
  if (failure) return failWritingSession(services, dictation, { ...failure, allowRetry: true })
  const finalText = stream.full ?? ''
  if (!isSelectionEdit && !finalText.trim()) return finishEmptyResult(services, dictation, spoken)
  return { ...spoken, finalText }
}

/** Null when the text came whole. */
function failureOf(stream: PolishStreamState): WritingFailure | null {
  const { error, full, wsClose } = stream
  if (error === null && full !== null && !wasCut(stream)) return null
  const cutBy = wasCut(stream) ? wsClose?.reason || 'connection_lost' : undefined
  return {
    code: stream.errorCode ?? wsClose?.errorCode ?? cutBy,
    category: stream.errorCategory ?? wsClose?.category,
    details: stream.errorDetails ?? wsClose?.details,
  }
}
