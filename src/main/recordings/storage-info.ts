import { statfs } from 'node:fs/promises'
import type { RecordingStorageInfo } from '#shared/history/records'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { findOrphans, type RecordingOwners } from './orphans'
import { type RecordingIndex, totalSize } from './recording-index'

const NOTHING_STORED: RecordingStorageInfo = {
  totalBytes: 0,
  fileCount: 0,
  orphanCount: 0,
  orphanBytes: 0,
  diskTotal: 0,
  diskUsed: 0,
}

/** Returns how much space recordings use, and the size and usage of the disk that contains `folder`. */
export async function getStorageInfo(
  index: RecordingIndex,
  folder: string,
  owners: RecordingOwners,
): Promise<RecordingStorageInfo> {
  if (isDemoModeActive()) return NOTHING_STORED
  const demoRevision = currentDemoRevision()
  const recordings = await index.scan()
  const orphans = await findOrphans(recordings, owners)
  const disk = await statfs(folder).catch(() => ({ bsize: 0, blocks: 0, bavail: 0 }))
  if (currentDemoRevision() !== demoRevision) return NOTHING_STORED
  return {
    totalBytes: totalSize(recordings),
    fileCount: recordings.length,
    orphanCount: orphans.length,
    orphanBytes: totalSize(orphans),
    diskTotal: disk.blocks * disk.bsize,
    diskUsed: (disk.blocks - disk.bavail) * disk.bsize,
  }
}
