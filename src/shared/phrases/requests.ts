import { z } from 'zod'
import type { SnapshotMessage } from '../snapshot/decoder'
import {
  PHRASE_ID_PATTERN,
  type PhraseBatchCreateResult,
  type PhraseImportResult,
  type PhrasesSnapshot,
} from './records'

const phraseIdSchema = z.string().regex(PHRASE_ID_PATTERN)

export const phraseCreateRequestSchema = z.object({
  text: z.string(),
  shortcut: z.string().nullable().optional(),
  groupId: z.string().nullable().optional(),
  isPinned: z.boolean().optional(),
})
export type PhraseCreateRequest = z.infer<typeof phraseCreateRequestSchema>

export const phraseUpdateRequestSchema = phraseCreateRequestSchema.partial({ text: true }).extend({
  id: phraseIdSchema,
})
export type PhraseUpdateRequest = z.infer<typeof phraseUpdateRequestSchema>

export const phraseBatchCreateRequestSchema = z.object({
  items: z.array(phraseCreateRequestSchema.omit({ groupId: true })),
  groupId: z.string().nullable().optional(),
})
export type PhraseBatchCreateRequest = z.infer<typeof phraseBatchCreateRequestSchema>

export const phraseReorderRequestSchema = z.object({
  id: phraseIdSchema,
  orderedIds: z.array(phraseIdSchema),
})
export type PhraseReorderRequest = z.infer<typeof phraseReorderRequestSchema>

// Ids of phrases and groups in requests such as deletions and moves. Only their length is checked.
const looseIdSchema = z.string().min(1).max(64)
export const phraseIdArgumentSchema = looseIdSchema
export const phraseIdsArgumentSchema = z.array(looseIdSchema)
export const phraseGroupIdArgumentSchema = looseIdSchema.nullable()
export const phraseGroupNameArgumentSchema = z.string()

export const phraseMoveRequestSchema = z.object({
  ids: phraseIdsArgumentSchema,
  groupId: phraseGroupIdArgumentSchema,
})
export type PhraseMoveRequest = z.infer<typeof phraseMoveRequestSchema>

export const phraseGroupRenameRequestSchema = z.object({ id: looseIdSchema, name: z.string() })
export type PhraseGroupRenameRequest = z.infer<typeof phraseGroupRenameRequestSchema>

type WithSnapshot<Result> = Result & { snapshot: PhrasesSnapshot }

export interface PhraseRequests {
  /**
   * `held` is the revision of the snapshot that the page has: where possible, the answer contains only the
   * changes to it.
   */
  phrasesGetState(held?: number): SnapshotMessage<PhrasesSnapshot>
  phrasesSync(): PhrasesSnapshot
  phrasesCreate(request: PhraseCreateRequest): PhrasesSnapshot
  phrasesBatchCreate(request: PhraseBatchCreateRequest): WithSnapshot<PhraseBatchCreateResult>
  phrasesUpdate(request: PhraseUpdateRequest): PhrasesSnapshot
  phrasesDelete(ids: string[]): PhrasesSnapshot
  phrasesTogglePin(id: string): PhrasesSnapshot
  phrasesMoveToGroup(request: PhraseMoveRequest): PhrasesSnapshot
  phrasesReorder(request: PhraseReorderRequest): PhrasesSnapshot
  phrasesCreateGroup(name: string): WithSnapshot<{ id: string }>
  phrasesRenameGroup(request: PhraseGroupRenameRequest): PhrasesSnapshot
  phrasesDeleteGroup(id: string): PhrasesSnapshot
  phrasesReorderGroups(request: PhraseReorderRequest): PhrasesSnapshot
  phrasesImportSystem(groupId: string | null): WithSnapshot<PhraseImportResult>
}
