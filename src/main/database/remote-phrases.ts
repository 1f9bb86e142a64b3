// Phrases and their groups as the back end keeps them.
import { z } from 'zod'

const storedFields = {
  id: z.string().min(1),
  sort_order: z.number(),
  created_at: z.string(),
  updated_at: z.string(),
  /** Set on a tombstone. A record that doesn't speak of it is a live one. */
  deleted_at: z.string().nullable().default(null),
  /** Raised on every accepted change. */
  version: z.number().int(),
  /** The number of the last change in the feed. */
  seq: z.number().int(),
}

export const remotePhraseGroupSchema = z.object({ ...storedFields, name: z.string() })
export type RemotePhraseGroup = z.infer<typeof remotePhraseGroupSchema>

export const remotePhraseSchema = z.object({
  ...storedFields,
  /** It may not have arrived yet. */
  group_id: z.string().nullable().default(null),
  text: z.string(),
  shortcut: z.string().nullable().default(null),
  is_pinned: z.boolean().default(false),
})
export type RemotePhrase = z.infer<typeof remotePhraseSchema>
