/*
 * Types only: this gives the argument and result of each request about the dictation history and
 * its recordings. Requests that change entries answer with a whole AppSnapshot, while the orphan
 * cleanup and the exports answer with just a count or a flag.
 */
import type { HistoryEntry, RecordingStorageInfo } from '../history/records'
import type { ExportNoteTextPayload } from '../notes/records'
import type { OutputMode } from '../settings/vocabulary'
import type { AppSnapshot } from '../snapshot/records'

export interface HistoryRequests {
  deleteHistory(sessionId: string): AppSnapshot
  softDeleteHistory(sessionId: string): AppSnapshot
  restoreHistory(sessionId: string): AppSnapshot
  permanentDeleteHistory(sessionId: string): AppSnapshot
  listDeletedHistory(): HistoryEntry[]
  updateHistoryText(request: { sessionId: string; finalText: string; outputMode: OutputMode }): AppSnapshot
  clearHistory(): AppSnapshot
  convertToNote(sessionId: string): AppSnapshot
  exportHistoryText(request: ExportNoteTextPayload): { ok: boolean }

  deleteRecording(sessionId: string): AppSnapshot
  cleanupOrphanRecordings(): { cleaned: number }
  cleanupAllRecordings(): AppSnapshot
  getStorageInfo(): RecordingStorageInfo
  exportRecordings(sessionIds: string[]): { exported: number }
}
