import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { HistoryStore, NotesStore } from '../database/stores'
import { activeRecordingSessionId } from './active-recording'
import { readFileStatuses } from './file-status'
import { deleteFile, type RecordingFolders, recordingName } from './files'
import type { RecordingIndex, RecordingIndexEntry } from './recording-index'

/** Names of temporary files. The runtime program writes into one until the recording is complete. */
const TEMPORARY_FILE = /(\.ogg|\.pcm16)\.tmp$/
const STALE_AFTER_MS = 24 * 60 * 60 * 1000

export interface RecordingOwners {
  notes: Pick<NotesStore, 'storedIds'>
  history: Pick<HistoryStore, 'storedIds'>
  /** False when entries may be missing from the stores. Then no recording is treated as an orphan. */
  areComplete(): boolean
}

/** The recordings that belong to no note, no history entry and not to the running dictation. */
export async function findOrphans(
  recordings: RecordingIndexEntry[],
  { notes, history, areComplete }: RecordingOwners,
): Promise<RecordingIndexEntry[]> {
  if (!areComplete()) return []
  // Read the history first: an entry that becomes a note meanwhile is then found in one of the two.
  const owners = [...(await history.storedIds()), ...(await notes.storedIds())]
  const owned = new Set(owners.map(recordingName))
  return recordings.filter(
    ({ sessionId }) => !owned.has(sessionId) && sessionId !== activeRecordingSessionId(),
  )
}

/** Deletes recordings that no entry or note has, and old temporary files. Resolves to their number. */
export async function cleanupOrphanRecordings(
  index: RecordingIndex,
  folders: RecordingFolders,
  owners: RecordingOwners,
): Promise<number> {
  if (isDemoModeActive()) return 0
  const demoRevision = currentDemoRevision()
  const deleteUnlessDemo = async (files: { path: string }[]) => {
    let deleted = 0
    for (const file of files) {
      if (currentDemoRevision() !== demoRevision) break
      if (deleteFile(file.path)) deleted++
      await setImmediate()
    }
    return deleted
  }
  // The entries are read after the list of files. So a dictation that ends in between already has its entry.
  const orphans = await deleteUnlessDemo(await findOrphans(await index.scan(), owners))
  index.markOutdated()
  return orphans + (await deleteUnlessDemo(await findStaleTemporaryFiles(folders)))
}

/** Temporary files that a crash left behind, more than a day ago. */
async function findStaleTemporaryFiles(folders: RecordingFolders) {
  const paths = await Promise.all(Object.values(folders).map(listTemporaryFiles))
  const files = await readFileStatuses(paths.flat())
  return files.filter(({ mtime }) => mtime < Date.now() - STALE_AFTER_MS)
}

async function listTemporaryFiles(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  return names
    .filter(
      name => TEMPORARY_FILE.test(name) && name.replace(TEMPORARY_FILE, '') !== activeRecordingSessionId(),
    )
    .map(name => path.join(folder, name))
}
