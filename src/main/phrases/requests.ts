import type { z } from 'zod'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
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
import { PORTION } from '#shared/snapshot/envelope'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { RequestHandlers } from '../base/requests'
import { encodeSnapshotFor } from '../base/snapshot-encoders'
import type { PhrasesRepository } from '../database/phrases-repository'
import type { PhrasesSyncEngine } from './sync-engine'

export type TextReplacement = Pick<PhraseCreateRequest, 'text' | 'shortcut'>

export interface Phrases {
  store: PhrasesRepository
  engine: PhrasesSyncEngine
}

interface PhrasesServices {
  /** The stored phrases and their synchronisation. `null` when there is no database. */
  phrases: Phrases | null
  /** Reads the text replacements of macOS, to import them as phrases. Rejects on other systems. */
  readTextReplacements(): Promise<TextReplacement[]>
}

export function phrasesRequests({ phrases, readTextReplacements }: PhrasesServices): RequestHandlers {
  const currentSnapshot = () => phrases?.engine.getSnapshot() ?? { ...EMPTY_PHRASES_SNAPSHOT }

  /** Stores a change and returns the new snapshot at once. The back end gets the change a moment later. */
  function apply<Result>(change: (store: PhrasesRepository) => Result) {
    if (!phrases) throw new Error('phrases_store_unavailable')
    const { store, engine } = phrases
    const result = change(store)
    if (isDemoModeActive()) store.acknowledgeInMemoryChanges()
    const snapshot = engine.emitSnapshot()
    if (snapshot.sync.pendingCount > 0) engine.scheduleSync()
    return { result, snapshot }
  }

  function edit<Request>(
    schema: z.ZodType<Request>,
    change: (store: PhrasesRepository, request: Request) => unknown,
  ) {
    return (_page: unknown, request: unknown) => {
      const valid = schema.parse(request)
      return apply(store => change(store, valid)).snapshot
    }
  }

  return {
    phrasesGetState: (page, held = 0) =>
      encodeSnapshotFor(page, EVENT_CHANNELS.phrasesChanged, currentSnapshot(), {
        held,
        portion: PORTION.asked,
      }),
    phrasesSync: () => phrases?.engine.sync('manual') ?? { ...EMPTY_PHRASES_SNAPSHOT },

    phrasesCreate: edit(phraseCreateRequestSchema, (store, request) => store.createPhrase(request)),
    phrasesUpdate: edit(phraseUpdateRequestSchema, (store, request) => store.updatePhrase(request)),
    phrasesDelete: edit(phraseIdsArgumentSchema, (store, ids) => store.deletePhrases(ids)),
    phrasesTogglePin: edit(phraseIdArgumentSchema, (store, id) => store.togglePin(id)),
    phrasesMoveToGroup: edit(phraseMoveRequestSchema, (store, { ids, groupId }) =>
      store.movePhrasesToGroup(ids, groupId),
    ),
    phrasesReorder: edit(phraseReorderRequestSchema, (store, { id, orderedIds }) =>
      store.reorderPhrase(id, orderedIds),
    ),
    phrasesRenameGroup: edit(phraseGroupRenameRequestSchema, (store, { id, name }) =>
      store.renameGroup(id, name),
    ),
    phrasesDeleteGroup: edit(phraseIdArgumentSchema, (store, id) => store.deleteGroup(id)),
    phrasesReorderGroups: edit(phraseReorderRequestSchema, (store, { id, orderedIds }) =>
      store.reorderGroups(id, orderedIds),
    ),

    phrasesCreateGroup(_page, request) {
      const name = phraseGroupNameArgumentSchema.parse(request)
      const { result, snapshot } = apply(store => store.createGroup(name))
      return { id: result.id, snapshot }
    },

    phrasesBatchCreate(_page, request) {
      const { items, groupId } = phraseBatchCreateRequestSchema.parse(request)
      const { result, snapshot } = apply(store => store.createPhrasesBatch(items, groupId))
      return { ...result, snapshot }
    },

    async phrasesImportSystem(_page, request) {
      const groupId = phraseGroupIdArgumentSchema.parse(request ?? null)
      const demoRevision = currentDemoRevision()
      const replacements = isDemoModeActive() ? [] : await readTextReplacements()
      // Import nothing if demo mode began or ended meanwhile: the phrases were meant for the other workspace.
      if (demoRevision !== currentDemoRevision()) {
        return { imported: 0, skippedDuplicates: 0, skippedInvalid: 0, snapshot: currentSnapshot() }
      }
      const { result, snapshot } = apply(store => store.importSystemPhrases(replacements, groupId))
      return { ...result, snapshot }
    },
  }
}
