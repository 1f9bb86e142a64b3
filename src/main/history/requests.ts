import { setImmediate } from 'node:timers/promises'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import type { RequestHandlers } from '../base/requests'
import type { DatabaseStores, FallbackStores } from '../database'
import { convertToNote, type MovedRecordings } from './convert-to-note'

export interface HistoryRecordings extends MovedRecordings {
  softDeleteHistoryRecordingFile(sessionId: string): unknown
  restoreHistoryRecordingFile(sessionId: string): boolean
  permanentDeleteHistoryRecordingFile(sessionId: string): unknown
}

/**
 * Answers the requests of pages about the history. An entry is changed before its recording is deleted, and
 * after its recording was restored: if a request is interrupted, no entry has lost its recording.
 */
export function historyRequests(
  stores: DatabaseStores | FallbackStores,
  recordings: HistoryRecordings,
): RequestHandlers {
  const { history } = stores

  async function deleteForGood(sessionId: string) {
    await history.remove(sessionId)
    recordings.permanentDeleteHistoryRecordingFile(sessionId)
    return broadcastSnapshot()
  }

  async function moveToTrash(sessionId: string) {
    if (stores.kind === 'database') {
      stores.history.softDelete(sessionId)
      recordings.softDeleteHistoryRecordingFile(sessionId)
    }
    return broadcastSnapshot()
  }

  return {
    deleteHistory: (_page, sessionId) =>
      stores.kind === 'database' ? moveToTrash(sessionId) : deleteForGood(sessionId),

    softDeleteHistory: (_page, sessionId) => moveToTrash(sessionId),

    async restoreHistory(_page, sessionId) {
      if (stores.kind === 'database') {
        const hasRecording =
          recordings.restoreHistoryRecordingFile(sessionId) || recordings.hasRecording(sessionId)
        stores.history.restore(sessionId)
        if (!hasRecording && !isDemoModeActive()) stores.history.updateAudioFlag(sessionId, false)
      }
      return broadcastSnapshot()
    },

    permanentDeleteHistory: (_page, sessionId) => deleteForGood(sessionId),

    listDeletedHistory: () => (stores.kind === 'database' ? stores.history.listDeleted() : []),

    async updateHistoryText(_page, { sessionId, finalText, outputMode }) {
      await history.updateText(sessionId, finalText, outputMode)
      return broadcastSnapshot()
    },

    async clearHistory() {
      const demoRevision = currentDemoRevision()
      const sessionIds = await history.storedIds()
      if (demoRevision === currentDemoRevision()) {
        await history.clear()
        for (const sessionId of sessionIds) {
          recordings.permanentDeleteHistoryRecordingFile(sessionId)
          await setImmediate()
        }
      }
      return broadcastSnapshot()
    },

    convertToNote: (_page, sessionId) => convertToNote(sessionId, stores, recordings),
  }
}
