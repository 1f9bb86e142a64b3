/*
 * Ends a dictation whose text becomes a note, then stores that note in the background. saveNote
 * releases the mute, ends the session and hands the result back at once, while storeNote goes on
 * alone. If the entry cannot be appended, the text goes to the clipboard and the history instead.
 * A newer dictation may have begun by then, so storeNote asks finish.isCurrent() before it shows a
 * notice.
 */
import type { TranscriptionResult } from '#shared/dictation/records'
import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import { noteEntrySchema } from '#shared/notes/records'
import { broadcastSessionSnapshot, broadcastSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { NOTE_SAVED_NOTICE_MS, showNoticeInHud } from '../../base/notices'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { endSession } from './endings'
import type { Finish } from './finish'
import { keepWithinStorageLimit, recordInHistory } from './history-record'
import { copyUnlessUserDid } from './insertion'

const NOTE_LOST_NOTICE_MS = 3_000

interface NoteCommit {
  /**
   * Holds back the success notice at the end; the note is stored all the same.
   */
  correctionFailed: boolean
}

export function saveNote(
  services: DictationServices,
  finish: Finish,
  result: TranscriptionResult,
  commit: NoteCommit,
): TranscriptionResult {
  finish.releaseMute()
  mainState.lastResult = result
  endSession(services, finish, { phase: 'done' })
  broadcastSessionSnapshot()
  void storeNote(services, finish, result, commit)
  return result
}

async function storeNote(
  services: DictationServices,
  finish: Finish,
  { rawText, finalText, latencyMs, engine }: TranscriptionResult,
  { correctionFailed }: NoteCommit,
): Promise<void> {
  const { notes, recordings, telemetry } = services
  const { sessionId } = finish
  // Has to come before the append: the entry carries hasAudio, and the catch block undoes the
  // promotion by the same flag.
  const hasAudio = await recordings.promoteRecordingToNote(sessionId)
  const texts = { rawText, finalText: renderNoteMarkdown(finalText) }
  // Compared before the rendering, so a change that only the Markdown renderer makes does not
  // count as a correction.
  const corrected = finalText !== rawText
  try {
    const createdAt = new Date().toISOString()
    await notes.append(noteEntrySchema.parse({ sessionId, createdAt, ...texts, hasAudio }))
  } catch (error) {
    console.error('[nuv] note session finalize failed', error)
    if (hasAudio) await recordings.rollbackPromotedNoteRecording(sessionId)
    // The clipboard gets the text as it came, while the note and the history get the rendered one.
    await copyUnlessUserDid(finalText, finish)
    const message = mt('保存到笔记失败，请重试')
    // From there it can be made a note again.
    await recordInHistory(services, {
      sessionId,
      state: 'error',
      ...texts,
      corrected,
      model: engine,
      latencyMs,
      error: message,
      action: 'note',
    }).catch(failed => console.error('[nuv] lost note not recorded', failed))
    if (finish.isCurrent()) {
      const notice = { kind: 'error', message, category: 'save', severity: 'terminal' } as const
      showNoticeInHud(notice, NOTE_LOST_NOTICE_MS)
    }
    return
  }
  keepWithinStorageLimit(services, sessionId)
  telemetry.trackSessionComplete({
    durationMs: latencyMs,
    engine,
    hadCorrection: corrected,
    state: 'done',
  })
  await broadcastSnapshot().catch(error => console.error('[nuv] snapshot broadcast failed', error))
  // By now the note is stored and counted; only the notice is left out.
  if (correctionFailed || !finish.isCurrent()) return
  showNoticeInHud({ kind: 'success', message: mt('已保存到笔记') }, NOTE_SAVED_NOTICE_MS)
}
