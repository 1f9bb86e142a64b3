/*
 * Takes a text the back end wrote through its checks, the delivery and the record of it. The
 * checks run from sign-in over the selection to the stream, and the first that fails ends the
 * session. After that deliverText brings the text to its place and endDelivered closes the
 * session, unless the dictation was cancelled or replaced meanwhile. Telemetry or the history
 * comes last.
 */
import type { TranscriptionResult } from '#shared/dictation/records'
import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import { mt } from '../../base/language'
import type { DictationServices } from '../collaborators'
import { failWritingSession, finishEmptyResult, type WritingFailure } from './endings'
import type { Finish } from './finish'
import { recordInHistory } from './history-record'
import { type PolishStreamState, wasCut } from './polish-state'
import { deliverText, endDelivered } from './text-delivery'

/** The back end wrote a text by what was said, or wrote a selection anew. Only a whole one is taken. */
export async function finishWriting(
  services: DictationServices,
  finish: Finish,
  spoken: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { tokens, session, stream, task } = finish
  const isSelectionEdit = session.purpose === 'edit-selection'
  // Comes first because without tokens there was no polish, and the stream would name the wrong
  // cause.
  if (!tokens) return failWritingSession(services, finish, { code: 'unauthorized' })
  if (isSelectionEdit && !task.selectedText) {
    return failWritingSession(services, finish, { says: mt('选区已丢失'), category: 'config' })
  }
  const failure = failureOf(stream)
  if (failure) return failWritingSession(services, finish, { ...failure, allowRetry: true })
  const finalText = stream.full ?? ''
  // An empty text passes for a selection edit, since deliverText has its own notice for a
  // selection that stayed as it was.
  if (!isSelectionEdit && !finalText.trim()) return finishEmptyResult(services, finish, spoken)

  const result = { ...spoken, finalText }
  const delivery = await deliverText(services, finish, result)
  if (!delivery) return null
  endDelivered(services, finish, result, delivery)
  finish.releaseMute()
  const { sessionId, latencyMs, engine } = result
  // An applied edit is counted and leaves no history entry here. An edit that did not reach its
  // place goes on to the history like any written text.
  if (isSelectionEdit && delivery.applied) {
    services.telemetry.trackSessionComplete({
      durationMs: latencyMs,
      engine,
      hadCorrection: true,
      state: 'done',
    })
    return result
  }
  const { error, target } = delivery
  recordInHistory(services, {
    sessionId,
    target,
    state: error ? 'error' : 'done',
    rawText: result.rawText,
    finalText: renderNoteMarkdown(finalText),
    corrected: true,
    model: engine,
    latencyMs,
    error,
    action: 'write',
  }).catch(failed => console.error('[nuv] help-me-write session finalize failed', failed))
  return result
}

/** Null when the text came whole. */
function failureOf(stream: PolishStreamState): WritingFailure | null {
  const { error, full, wsClose } = stream
  // An empty text counts as whole here; the caller deals with it.
  if (error === null && full !== null && !wasCut(stream)) return null
  // Says || so that an empty close reason also becomes 'connection_lost'. An error without a cut
  // leaves this undefined.
  const cutBy = wasCut(stream) ? wsClose?.reason || 'connection_lost' : undefined
  // The stream's own error goes before that of the closed socket, and the cut comes last. A cut
  // with no error code and no reason thus gives 'connection_lost'.
  return {
    code: stream.errorCode ?? wsClose?.errorCode ?? cutBy,
    category: stream.errorCategory ?? wsClose?.category,
    details: stream.errorDetails ?? wsClose?.details,
  }
}
