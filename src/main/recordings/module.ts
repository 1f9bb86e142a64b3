// The functions by which other features use recordings.
import type { DatabaseStores, FallbackStores } from '../database'
import type { SettingsStore } from '../settings/settings-store'
import { recordingFiles, recordingFolders } from './files'
import { cleanupOrphanRecordings, type RecordingOwners } from './orphans'
import { RecordingIndex } from './recording-index'
import { getStorageInfo } from './storage-info'
import { storageLimit } from './storage-limit'

export type RecordingsModule = ReturnType<typeof createRecordingsModule>

export interface RecordingsOptions {
  userDataFolder: string
  stores: DatabaseStores | FallbackStores
  settings: Pick<SettingsStore, 'readUnlessLost'>
}

export function createRecordingsModule({ userDataFolder, stores, settings }: RecordingsOptions) {
  const folders = recordingFolders(userDataFolder)
  const index = new RecordingIndex(folders)
  const files = recordingFiles(folders, sessionId => index.forget(sessionId))
  const owners: RecordingOwners = {
    notes: stores.notes,
    history: stores.history,
    areComplete: () =>
      stores.kind === 'database' ? !stores.database.hasDamagedCopy() : !stores.databaseExists(),
  }
  const enforceLimit = storageLimit({
    index,
    notes: stores.notes,
    history: stores.history,
    readLimitMB: () => settings.readUnlessLost('storageLimitMB'),
  })
  let enforcing: Promise<void> | undefined
  return {
    ...files,
    /**
     * Returns how much space recordings use. Waits until a running deletion has finished, so that a user who
     * lowers the storage limit sees its effect.
     */
    async getStorageInfo() {
      await enforcing?.catch(() => {})
      return getStorageInfo(index, files.getRecordingsDir(), owners)
    },
    cleanupOrphanRecordings: () => cleanupOrphanRecordings(index, folders, owners),
    enforceStorageLimit(sessionId?: string): Promise<void> {
      enforcing = enforceLimit(sessionId)
      return enforcing
    },
  }
}
