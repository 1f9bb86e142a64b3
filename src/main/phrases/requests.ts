import type { z } from 'zod'
import { EMPTY_PHRASES_SNAPSHOT } from '#shared/phrases/records'
import {
  type PhraseCreateRequest,
  phraseBatchCreateRequestSchema,
  phraseCreateRequestSchema,
  phraseGroupIdArgumentSchema,
  phraseGroupNameArgumentSchema,
  phraseGroupRenameRequestSchema,
  phraseIdArgumentSchema,
  phraseIdsArgumentSchema,
  phraseMoveRequestSchema,
  phraseReorderRequestSchema,
  phraseUpdateRequestSchema,
} from '#shared/phrases/requests'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { RequestHandlers } from '../base/requests'
import type { PhrasesRepository } from '../database/phrases-repository'
import type { PhrasesSyncEngine } from './sync-engine'

export type TextReplacement = Pick<PhraseCreateRequest, 'text' | 'shortcut'>

export interface PhrasesServices {
  /** Null where there is no database, and so no phrases. */
  store: PhrasesRepository | null
  engine: PhrasesSyncEngine | null
  /** Rejects where the system has no such source. */
  readTextReplacements(): Promise<TextReplacement[]>
}

/** Every edit is stored at once and answered with all phrases; the back end hears of it a moment later. */
export function phrasesRequests({ store, engine, readTextReplacements }: PhrasesServices): RequestHandlers {
  const currentSnapshot = () => engine?.getSnapshot() ?? EMPTY_PHRASES_SNAPSHOT

  function requireStore(): PhrasesRepository {
    if (!store) throw new Error('phrases_store_unavailable')
    return store
  }

  function snapshotAfterEdit() {
    if (isDemoModeActive()) requireStore().acknowledgeInMemoryChanges()
    const snapshot = engine?.emitSnapshot() ?? EMPTY_PHRASES_SNAPSHOT
    return snapshot
  }

  function edit<Request>(
    schema: z.ZodType<Request>,
    change: (store: PhrasesRepository, request: Request) => unknown,
  ) {
    return (_page: unknown, request: unknown) => {
      const valid = schema.parse(request)
      change(requireStore(), valid)
      return snapshotAfterEdit()
    }
  }

  return {
    phrasesGetState: currentSnapshot,
    phrasesSync: () => currentSnapshot(),

    phrasesCreate: edit(phraseCreateRequestSchema, (phrases, request) => phrases.createPhrase(request)),
    phrasesUpdate: edit(phraseUpdateRequestSchema, (phrases, request) => phrases.updatePhrase(request)),
    phrasesDelete: edit(phraseIdsArgumentSchema, (phrases, ids) => phrases.deletePhrases(ids)),
    phrasesTogglePin: edit(phraseIdArgumentSchema, (phrases, id) => phrases.togglePin(id)),
    phrasesMoveToGroup: edit(phraseMoveRequestSchema, (phrases, { ids, groupId }) =>
      phrases.movePhrasesToGroup(ids, groupId),
    ),
    phrasesReorder: edit(phraseReorderRequestSchema, (phrases, { id, orderedIds }) =>
      phrases.reorderPhrase(id, orderedIds),
    ),
    phrasesRenameGroup: edit(phraseGroupRenameRequestSchema, (phrases, { id, name }) =>
      phrases.renameGroup(id, name),
    ),
    phrasesDeleteGroup: edit(phraseIdArgumentSchema, (phrases, id) => phrases.deleteGroup(id)),
    phrasesReorderGroups: edit(phraseReorderRequestSchema, (phrases, { id, orderedIds }) =>
      phrases.reorderGroups(id, orderedIds),
    ),

    phrasesCreateGroup(_page, request) {
      const name = phraseGroupNameArgumentSchema.parse(request)
      const { id } = requireStore().createGroup(name)
      return { id, snapshot: snapshotAfterEdit() }
    },

    phrasesBatchCreate(_page, request) {
      const { items, groupId } = phraseBatchCreateRequestSchema.parse(request)
      const result = requireStore().createPhrasesBatch(items, groupId)
      return { ...result, snapshot: snapshotAfterEdit() }
    },

    async phrasesImportSystem(_page, request) {
      const groupId = phraseGroupIdArgumentSchema.parse(request ?? null)
      const demoRevision = currentDemoRevision()
      const replacements = isDemoModeActive() ? [] : await readTextReplacements()
      // The workspace that they were meant for is gone.
      if (demoRevision !== currentDemoRevision()) {
        return { imported: 0, skippedDuplicates: 0, skippedInvalid: 0, snapshot: currentSnapshot() }
      }
      const result = requireStore().importSystemPhrases(replacements, groupId)
      return { ...result, snapshot: snapshotAfterEdit() }
    },
  }
}
