import { readdir, rm, stat } from 'node:fs/promises'
import path from 'node:path'

/** Temporary files left by interrupted writes. Each has a unique name, so no later write has replaced it. */
const UNFINISHED = /\.json\.\d+\.[\da-f-]{36}\.tmp$/
/** JSON files whose content was imported into the database. */
const IMPORTED = /\.json\.migrated-.+\.bak$/
const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Deletes files that earlier versions have left, since they may still contain texts that the user has
 * deleted. Imported files are kept for as long as trash is. While that time is unknown (`null`), they stay.
 */
export async function removeFormerFiles(
  userDataFolder: string,
  readRetentionDays: () => Promise<number | null>,
): Promise<void> {
  const retentionDays = (await readRetentionDays()) ?? Number.POSITIVE_INFINITY
  for (const folder of [userDataFolder, path.join(userDataFolder, 'home-agent/conversations')]) {
    // Nothing to delete if the folder of the agent's conversations is missing, as before the first one.
    for (const name of await readdir(folder).catch(() => [])) {
      const file = path.join(folder, name)
      const isExpired = async () => Date.now() - (await stat(file)).ctimeMs > retentionDays * DAY_MS
      if (UNFINISHED.test(name) || (IMPORTED.test(name) && (await isExpired()))) await rm(file)
    }
  }
}
