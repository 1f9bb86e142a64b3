import { readdir, rm, stat } from 'node:fs/promises'
import path from 'node:path'

/** A write that was cut off. Each had a name of its own, so that no later one replaced it. */
const UNFINISHED = /\.json\.\d+\.[\da-f-]{36}\.tmp$/
/** What the database has taken over. */
const IMPORTED = /\.json\.migrated-.+\.bak$/
const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Earlier versions left files that still have what the user has deleted since. What was imported stays as long as trash
 * does; null keeps it.
 */
export async function removeFormerFiles(
  userDataFolder: string,
  readRetentionDays: () => Promise<number | null>,
): Promise<void> {
  const retentionDays = (await readRetentionDays()) ?? Number.POSITIVE_INFINITY
  for (const folder of [userDataFolder, path.join(userDataFolder, 'home-agent/conversations')]) {
    // Not everybody has spoken with the agent.
    for (const name of await readdir(folder).catch(() => [])) {
      const file = path.join(folder, name)
      const isExpired = async () => Date.now() - (await stat(file)).ctimeMs > retentionDays * DAY_MS
      if (UNFINISHED.test(name) || (IMPORTED.test(name) && (await isExpired()))) await rm(file)
    }
  }
}
