import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { applicationLog } from '../base/log'
import type { DatabaseStores } from '../database'
import type { Logger } from '../database/logger'
import type { ExpiredTrashItem } from '../database/stores'
import { type DeletedFiles, deleteTrashed, inPortions } from './deletion'

export interface TrashPurgeResult {
  notes: number
  history: number
  recordings: number
}

export interface SteadyClock {
  /** The first start after the last jump of the clock; 0 when it never jumped. */
  steadySince: number
  /** The last start before a jump ahead; 0 after a jump back. */
  beforeJump: number
}

export interface TrashPurgeOptions {
  stores: Pick<DatabaseStores, 'notes' | 'history' | 'attachments'>
  /** How many days the user keeps trash; null when this isn't known for certain. */
  readRetentionDays: () => Promise<number | null>
  readClock: () => Promise<SteadyClock>
  files: DeletedFiles
  now?: () => Date
  logger?: Logger
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Removes for good what has lain in the trash longer than the user wants, with its files. */
export async function purgeExpiredTrash({
  stores,
  readRetentionDays,
  readClock,
  files,
  now = () => new Date(),
  logger = applicationLog,
}: TrashPurgeOptions): Promise<TrashPurgeResult> {
  const purged = { notes: 0, history: 0, recordings: 0 }
  if (isDemoModeActive()) return purged

  const demoRevision = currentDemoRevision()
  const { steadySince, beforeJump } = await readClock()
  const retentionDays = await readRetentionDays().catch(() => null)
  if (retentionDays === null) {
    logger.warn('[nuv][trash] not purged: how long to keep trash is unknown')
    return purged
  }
  // Demo mode has put its own data under the stores.
  if (currentDemoRevision() !== demoRevision) return purged
  const { notes, history } = stores
  const time = now().getTime()
  const keptMs = retentionDays * DAY_MS
  const isSteady = steadySince < time - keptMs
  if (isSteady) {
    for (const trash of [notes, history]) trash.limitTrashTimes(new Date(time).toISOString())
  } else {
    logger.info('[nuv][trash] the clock has jumped: only what had its days before that is purged')
  }
  // After a jump, the clock and the times of deletion may be wrong by years. For a user who starts the application once a year,
  // every start counts as one.
  const cutOff = new Date((isSteady ? time : beforeJump) - keptMs).toISOString()
  const expired = { notes: idsOf(notes.listExpired(cutOff)), history: idsOf(history.listExpired(cutOff)) }
  const expiredRecordings = idsOf(notes.listRecordingExpired(cutOff))
  Object.assign(purged, await deleteTrashed(stores, files, expired))
  await inPortions(expiredRecordings, demoRevision, portion => {
    for (const sessionId of portion) {
      // It may have left the trash meanwhile.
      if (!notes.findById(sessionId)?.recordingDeletedAt) continue
      files.permanentDeleteNoteRecordingFile(sessionId)
      notes.forgetRecording(sessionId)
      purged.recordings++
    }
  })

  if (purged.notes + purged.history + purged.recordings > 0) {
    logger.info(
      `[nuv][trash] purged ${purged.notes} note(s), ${purged.history} history entries, ${purged.recordings} recording(s)`,
    )
  }
  return purged
}

const idsOf = (items: ExpiredTrashItem[]) => items.map(({ sessionId }) => sessionId)
