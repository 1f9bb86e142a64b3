// Phrases and their groups as the back end keeps them.
import { z } from 'zod'

const storedFields = {
  id: z.string().min(1),
  sort_order: z.number(),
  created_at: z.string(),
  updated_at: z.string(),
  /** Time of deletion. A record without this field isn't deleted. */
  deleted_at: z.string().nullable().default(null),
  /** Version number of the record, which the server increases with every change. */
  version: z.number().int(),
  /** Position of the record's last change in the server's list of changes. */
  seq: z.number().int(),
}

export const remotePhraseGroupSchema = z.object({ ...storedFields, name: z.string() })
export type RemotePhraseGroup = z.infer<typeof remotePhraseGroupSchema>

export const remotePhraseSchema = z.object({
  ...storedFields,
  /** Id of the phrase's group, which may not have arrived from the server yet. */
  group_id: z.string().nullable().default(null),
  text: z.string(),
  shortcut: z.string().nullable().default(null),
  is_pinned: z.boolean().default(false),
})
export type RemotePhrase = z.infer<typeof remotePhraseSchema>
