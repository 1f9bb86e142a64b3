import path from 'node:path'
import { z } from 'zod'
import { JsonFileStore } from '../base/json-file-store'

const baselineSchema = z.object({
  version: z.literal(1).default(1),
  /**
   * E-mail address of the user whose terms the dictionary holds. At a sign-out it stays until these are
   * deleted, so that terms left behind aren't taken for those of the next user.
   */
  accountEmail: z.string().nullable().default(null),
  /** Terms that this computer and the account had in common after the last synchronisation. */
  lastSyncedEntries: z.array(z.string()).default(() => []),
})
type DictionarySyncBaseline = z.output<typeof baselineSchema>

export type DictionarySyncStore = JsonFileStore<DictionarySyncBaseline>

export function dictionarySyncStore(userDataFolder: string): DictionarySyncStore {
  const file = path.join(userDataFolder, 'dictionary-sync-baseline.json')
  return new JsonFileStore(file, baselineSchema, baselineSchema.parse({}))
}
