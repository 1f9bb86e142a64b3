import { z } from 'zod'
import { historyEntrySchema } from '../history/records'
import { folderEntrySchema, noteEntrySchema } from '../notes/records'
import type { Phrase, PhraseGroup, PhrasesSyncStatus } from '../phrases/records'
import type { TextChange } from '../text/text-change'
import { appSnapshotSchema, capsuleWindowSnapshotSchema } from './records'

const phraseItemSchema = z.custom<Phrase | PhraseGroup>(
  value => value instanceof Object && 'pendingOp' in value,
)
export const snapshotTransportItemSchema = z.union([
  noteEntrySchema,
  historyEntrySchema,
  folderEntrySchema,
  phraseItemSchema,
])
export type SnapshotTransportItem = z.infer<typeof snapshotTransportItemSchema>

const textChangeSchema = z.object({
  start: z.int().nonnegative(),
  removed: z.int().nonnegative(),
  inserted: z.string(),
}) satisfies z.ZodType<TextChange>

/** How a list differs from the one that the page holds. */
export const snapshotListChangeSchema = z.object({
  kind: z.literal('list-change'),
  /** New and changed items, in the order of the new list. */
  upsert: z.array(snapshotTransportItemSchema),
  remove: z.array(z.string()),
  /** Of some changed items, by their key, the long text comes as what was changed in it; they carry none themselves. */
  texts: z.record(z.string(), textChangeSchema).optional(),
  /** The keys that come first now. All others follow in the order that the page has, new ones last. */
  order: z.array(z.string()).optional(),
})
export type SnapshotListChange = z.infer<typeof snapshotListChangeSchema>

const revisionSchema = z.int().positive()

export const snapshotEnvelopeSchema = z.object({
  __nuvSnapshot: z.literal(1),
  revision: revisionSchema,
  /** The revision that this envelope builds on; null when it stands alone. */
  baseRevision: revisionSchema.nullable(),
  state: z.union([
    appSnapshotSchema.omit({
      notes: true,
      history: true,
      folders: true,
      deletedNotes: true,
      deletedHistory: true,
    }),
    capsuleWindowSnapshotSchema.omit({ notes: true }),
    z.object({ sync: z.custom<PhrasesSyncStatus>() }),
  ]),
  /** A list that is missing here stays as the page has it. */
  datasets: z.object({
    notes: z.union([z.array(noteEntrySchema), snapshotListChangeSchema]).optional(),
    history: z.union([z.array(historyEntrySchema), snapshotListChangeSchema]).optional(),
    folders: z.union([z.array(folderEntrySchema), snapshotListChangeSchema]).optional(),
    deletedNotes: z.union([z.array(noteEntrySchema), snapshotListChangeSchema]).optional(),
    deletedHistory: z.union([z.array(historyEntrySchema), snapshotListChangeSchema]).optional(),
    phrases: z.union([z.array(phraseItemSchema), snapshotListChangeSchema]).optional(),
    groups: z.union([z.array(phraseItemSchema), snapshotListChangeSchema]).optional(),
  }),
  /** The lists of which more items wait until the page asks for them. */
  incomplete: z.array(z.string()).optional(),
})
export type SnapshotEnvelope = z.infer<typeof snapshotEnvelopeSchema>
