import type { HistoryEntry } from '#shared/history/records'
import type { NoteEntry } from '#shared/notes/records'
import type { AppSnapshot } from '#shared/snapshot/records'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import { mt } from '../base/language'
import type { HistoryStore, NotesStore } from '../database/stores'

export interface MovedRecordings {
  hasRecording(sessionId: string): boolean
  promoteRecordingToNote(sessionId: string): boolean
  rollbackPromotedNoteRecording(sessionId: string): unknown
}

interface Stores {
  history: Pick<HistoryStore, 'list' | 'remove'>
  notes: Pick<NotesStore, 'findById' | 'append'>
}

/** Turns a history entry into a note, with its recording. If that fails, the entry stays as it was. */
export async function convertToNote(
  sessionId: string,
  { history, notes }: Stores,
  recordings: MovedRecordings,
): Promise<AppSnapshot> {
  const demoRevision = currentDemoRevision()
  const hasDemoModeChanged = () => demoRevision !== currentDemoRevision()
  const entries = await history.list()
  if (hasDemoModeChanged()) return broadcastSnapshot()
  const entry = entries.find(one => one.sessionId === sessionId)
  if (!entry) throw new Error('Entry not found')

  const isMoved = moveRecording(sessionId, recordings)
  try {
    // Keep a note that an interrupted attempt has already added: the user may have edited it since.
    if (!(await notes.findById(sessionId))) await notes.append(noteOf(entry))
  } catch (error) {
    if (isMoved) recordings.rollbackPromotedNoteRecording(sessionId)
    throw error
  }
  if (!hasDemoModeChanged()) await history.remove(sessionId)
  return broadcastSnapshot()
}

function moveRecording(sessionId: string, recordings: MovedRecordings): boolean {
  if (isDemoModeActive() || !recordings.hasRecording(sessionId)) return false
  if (!recordings.promoteRecordingToNote(sessionId)) throw new Error(mt('录音无法移到笔记，记录未改动'))
  return true
}

function noteOf({ sessionId, createdAt, rawText, finalText, hasAudio }: HistoryEntry): NoteEntry {
  return { sessionId, createdAt, rawText, finalText, hasAudio, colorTag: 'blue', attachments: [] }
}
