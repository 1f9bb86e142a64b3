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
  /**
   * For changed items with a long text, by item key: what has changed in that text. In `upsert` the text of
   * these items is empty.
   */
  texts: z.record(z.string(), textChangeSchema).optional(),
  /**
   * Keys of the items that come first in the new list. All other items stay in the order that the page has,
   * with new ones at the end.
   */
  order: z.array(z.string()).optional(),
})
export type SnapshotListChange = z.infer<typeof snapshotListChangeSchema>

const revisionSchema = z.int().positive()

export const snapshotEnvelopeSchema = z.object({
  __nuvSnapshot: z.literal(1),
  revision: revisionSchema,
  /** Revision of the snapshot that this envelope changes; `null` when it builds on none. */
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
  /** A list that is missing here hasn't changed. */
  datasets: z.object({
    notes: z.union([z.array(noteEntrySchema), snapshotListChangeSchema]).optional(),
    history: z.union([z.array(historyEntrySchema), snapshotListChangeSchema]).optional(),
    folders: z.union([z.array(folderEntrySchema), snapshotListChangeSchema]).optional(),
    deletedNotes: z.union([z.array(noteEntrySchema), snapshotListChangeSchema]).optional(),
    deletedHistory: z.union([z.array(historyEntrySchema), snapshotListChangeSchema]).optional(),
    phrases: z.union([z.array(phraseItemSchema), snapshotListChangeSchema]).optional(),
    groups: z.union([z.array(phraseItemSchema), snapshotListChangeSchema]).optional(),
  }),
  /** Names of the lists that have more items. The page has to request these. */
  incomplete: z.array(z.string()).optional(),
})
export type SnapshotEnvelope = z.infer<typeof snapshotEnvelopeSchema>
