import type { HistoryRepository } from './history-repository'
import type { Logger } from './logger'
import type { NotesRepository } from './notes-repository'

export interface TrashPurgeResult {
  notes: number
  history: number
  recordings: number
}

export interface TrashPurgeOptions {
  notes: NotesRepository
  history: HistoryRepository
  /** How many days the user keeps trash; null when this isn't known for certain. */
  readRetentionDays: () => Promise<number | null>
  isDemoModeActive: () => boolean
  currentDemoRevision: () => number
  files: {
    permanentDeleteNoteRecordingFile(sessionId: string): unknown
    permanentDeleteHistoryRecordingFile(sessionId: string): unknown
    removeNoteAttachmentsDir(sessionId: string): unknown
  }
  now?: () => Date
  logger?: Logger
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Removes for good what has lain in the trash longer than the user wants, with its files. */
export async function purgeExpiredTrash({
  notes,
  history,
  readRetentionDays,
  isDemoModeActive,
  currentDemoRevision,
  files,
  now = () => new Date(),
  logger = console,
}: TrashPurgeOptions): Promise<TrashPurgeResult> {
  const purged = { notes: 0, history: 0, recordings: 0 }
  if (isDemoModeActive()) return purged

  const demoRevision = currentDemoRevision()
  const retentionDays = await readRetentionDays().catch(() => null)
  if (retentionDays === null) {
    logger.warn('[nuv][trash] not purged: how long to keep trash is unknown')
    return purged
  }
  // From here on nothing waits, so demo mode can't put its own data under the repositories.
  if (currentDemoRevision() !== demoRevision) return purged
  const cutOff = new Date(now().getTime() - retentionDays * DAY_MS).toISOString()

  for (const { sessionId } of notes.listExpired(cutOff)) {
    notes.hardDelete(sessionId)
    files.permanentDeleteNoteRecordingFile(sessionId)
    files.removeNoteAttachmentsDir(sessionId)
    purged.notes++
  }
  for (const { sessionId } of notes.listRecordingExpired(cutOff)) {
    files.permanentDeleteNoteRecordingFile(sessionId)
    notes.forgetRecording(sessionId)
    purged.recordings++
  }
  for (const { sessionId } of history.listExpired(cutOff)) {
    history.hardDelete(sessionId)
    files.permanentDeleteHistoryRecordingFile(sessionId)
    purged.history++
  }

  if (purged.notes + purged.history + purged.recordings > 0) {
    logger.info(
      `[nuv][trash] purged ${purged.notes} note(s), ${purged.history} history entries, ${purged.recordings} recording(s)`,
    )
  }
  return purged
}
