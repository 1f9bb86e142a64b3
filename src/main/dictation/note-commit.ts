import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import { noteEntrySchema } from '#shared/records/notes'
import type { TranscriptionResult } from '#shared/records/session'
import { broadcastSessionSnapshot, broadcastSnapshot } from '../base/host'
import { mt } from '../base/language'
import { mainState } from '../base/state'
import { NOTE_SAVED_NOTICE_MS, showNoticeInHud } from '../hud/notices'
import type { DictationServices } from './collaborators'
import { endSession } from './endings'
import type { Finish } from './finish'
import { keepWithinStorageLimit } from './history-record'
import { copyUnlessUserDid } from './insertion'

const NOTE_LOST_NOTICE_MS = 3_000

interface NoteCommit {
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
  { rawText, finalText, latencyMs: durationMs, engine }: TranscriptionResult,
  { correctionFailed }: NoteCommit,
): Promise<void> {
  const { notes, recordings, telemetry } = services
  const { sessionId } = finish
  const hasAudio = await recordings.promoteRecordingToNote(sessionId)
  const track = (state: string) =>
    telemetry.trackSessionComplete({ durationMs, engine, hadCorrection: finalText !== rawText, state })
  try {
    const createdAt = new Date().toISOString()
    await notes.append(
      noteEntrySchema.parse({
        sessionId,
        createdAt,
        rawText,
        finalText: renderNoteMarkdown(finalText),
        hasAudio,
      }),
    )
  } catch (error) {
    console.error('[nuv] note session finalize failed', error)
    if (hasAudio) await recordings.rollbackPromotedNoteRecording(sessionId)
    track('error')
    // The text stands nowhere else.
    await copyUnlessUserDid(finalText, finish)
    const notice = { kind: 'error', category: 'save', severity: 'terminal' } as const
    if (finish.isCurrent()) {
      showNoticeInHud({ ...notice, message: mt('保存到笔记失败，请重试') }, NOTE_LOST_NOTICE_MS)
    }
    return
  }
  keepWithinStorageLimit(services, sessionId)
  track('done')
  await broadcastSnapshot().catch(error => console.error('[nuv] snapshot broadcast failed', error))
  if (correctionFailed || !finish.isCurrent()) return
  showNoticeInHud({ kind: 'success', message: mt('已保存到笔记') }, NOTE_SAVED_NOTICE_MS)
}
