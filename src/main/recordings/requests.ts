import { setImmediate } from 'node:timers/promises'
import type { Dialogs } from '#desktop/contract'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import { currentUiLanguage } from '../base/language'
import type { RequestHandlers } from '../base/requests'
import type { DatabaseStores, FallbackStores } from '../database'
import type { HistoryStore } from '../database/stores'
import { exportRecordings } from './export-recordings'
import type { RecordingsModule } from './module'

export function recordingRequests(
  recordings: RecordingsModule,
  stores: DatabaseStores | FallbackStores,
  dialogs: Pick<Dialogs, 'open'>,
): RequestHandlers {
  const { history, notes } = stores
  return {
    async deleteRecording(_page, sessionId) {
      recordings.deleteRecordingFile(sessionId)
      await history.updateAudioFlag(sessionId, false)
      return broadcastSnapshot()
    },

    cleanupOrphanRecordings: async () => ({ cleaned: await recordings.cleanupOrphanRecordings() }),

    async cleanupAllRecordings() {
      if (!isDemoModeActive()) await deleteHistoryRecordings(recordings, history)
      await recordings.cleanupOrphanRecordings()
      return broadcastSnapshot()
    },

    getStorageInfo: () => recordings.getStorageInfo(),

    exportRecordings: (_page, sessionIds) =>
      exportRecordings(sessionIds, {
        dialogs,
        prefix: 'nuv-',
        pathOf: recordings.getRecordingPath,
        readOwners: async () => history.list(),
      }),

    exportNoteRecordings: (_page, sessionIds) =>
      exportRecordings(sessionIds, {
        dialogs,
        prefix: 'nuv-note-',
        pathOf: recordings.getNoteRecordingPath,
        readOwners: async () => notes.list(currentUiLanguage()),
      }),

    async deleteNoteRecording(_page, sessionId) {
      if (stores.kind === 'database') {
        recordings.softDeleteNoteRecordingFile(sessionId)
        stores.notes.softDeleteRecording(sessionId)
      } else {
        recordings.deleteNoteRecordingFile(sessionId)
        await notes.updateAudioFlag(sessionId, false)
      }
      return broadcastSnapshot()
    },

    async restoreNoteRecording(_page, sessionId) {
      if (stores.kind === 'database' && recordings.restoreNoteRecordingFile(sessionId)) {
        stores.notes.restoreRecording(sessionId)
      }
      return broadcastSnapshot()
    },
  }
}

async function deleteHistoryRecordings(recordings: RecordingsModule, history: HistoryStore): Promise<void> {
  const demoRevision = currentDemoRevision()
  for (const { sessionId, hasAudio } of await history.list()) {
    if (currentDemoRevision() !== demoRevision) return
    if (hasAudio === false) continue
    recordings.deleteRecordingFile(sessionId)
    await history.updateAudioFlag(sessionId, false)
    await setImmediate()
  }
}
