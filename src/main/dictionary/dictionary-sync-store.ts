import path from 'node:path'
import { z } from 'zod'
import { JsonFileStore } from '../base/json-file-store'

const baselineSchema = z.object({
  version: z.literal(1).default(1),
  /** Whose terms the dictionary holds. It stays when they sign out: what they left behind is not the next user's. */
  accountEmail: z.string().nullable().default(null),
  /** What this computer and the account agreed on last. */
  lastSyncedEntries: z.array(z.string()).default(() => []),
})
type DictionarySyncBaseline = z.output<typeof baselineSchema>

export type DictionarySyncStore = JsonFileStore<DictionarySyncBaseline>

export function dictionarySyncStore(userDataFolder: string): DictionarySyncStore {
  const file = path.join(userDataFolder, 'dictionary-sync-baseline.json')
  return new JsonFileStore(file, baselineSchema, baselineSchema.parse({}))
}
