import { existsSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { singleFlight } from '../base/single-flight'
import type { HistoryStore, NotesStore } from '../database/stores'
import { activeRecordingSessionId } from './active-recording'
import { deleteFile } from './files'
import { type RecordingIndex, totalSize } from './recording-index'

const BYTES_PER_MB = 1024 * 1024
/** Room for some more dictations, so that not each of them deletes something. */
const SHARE_LEFT = 0.9

export interface StorageLimitOptions {
  index: RecordingIndex
  /** 0 or less: no limit. Null when it isn't known what the user wants. */
  readLimitMB: () => Promise<number | null>
  notes: Pick<NotesStore, 'updateAudioFlag'>
  history: Pick<HistoryStore, 'updateAudioFlag'>
}

/** Deletes the oldest recordings when all of them take more room than the user gives them. */
export function storageLimit({ index, readLimitMB, notes, history }: StorageLimitOptions) {
  const run = singleFlight(async () => {
    if (isDemoModeActive()) return
    const demoRevision = currentDemoRevision()
    const hasModeChanged = () => currentDemoRevision() !== demoRevision
    const limitMB = await readLimitMB().catch(() => null)
    if (limitMB === null) {
      console.warn('[nuv] storage limit not enforced: it is unknown')
      return
    }
    if (limitMB <= 0 || hasModeChanged()) return

    const entries = await index.refresh()
    const limit = limitMB * BYTES_PER_MB
    let total = totalSize(entries)
    if (total <= limit) return
    for (const entry of entries.sort((first, second) => first.mtime - second.mtime)) {
      if (total <= limit * SHARE_LEFT || hasModeChanged()) return
      if (entry.sessionId === activeRecordingSessionId()) continue
      const isDeleted = deleteFile(entry.path)
      if (!isDeleted && existsSync(entry.path)) continue
      index.forget(entry.sessionId)
      total -= entry.size
      const owners = entry.bucket === 'note' ? notes : history
      if (isDeleted) await clearAudioFlag(owners, entry.sessionId)
      await setImmediate()
    }
  })

  /** After a dictation: of that session. Without an id everything is read anew. */
  return async function enforceStorageLimit(sessionId?: string): Promise<void> {
    if (sessionId === undefined) index.markOutdated()
    else index.forget(sessionId)
    await run()
  }
}

/** The recording is gone either way: an owner that can't be told costs no other recording. */
async function clearAudioFlag(
  owners: Pick<HistoryStore, 'updateAudioFlag'>,
  sessionId: string,
): Promise<void> {
  try {
    await owners.updateAudioFlag(sessionId, false)
  } catch (error) {
    console.warn(`[nuv] deleted recording still offered by ${sessionId}`, error)
  }
}
