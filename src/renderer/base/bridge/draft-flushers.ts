// What the user typed last is often not saved yet. Whoever holds such a draft registers how to save it, and
// whoever is about to end the page saves them all.
import type { DraftSavingApi } from '#shared/ipc/draft-saving'

export type DraftSaver = () => Promise<unknown>

const savers = new Set<DraftSaver>()

export function registerDraftFlusher(saver: DraftSaver): () => void {
  savers.add(saver)
  return () => void savers.delete(saver)
}

/** Waits for all of them, also after one has failed, and then fails with the first failure. */
export async function flushAllDrafts(): Promise<void> {
  const outcomes = await Promise.allSettled([...savers].map(save => save()))
  const failure = outcomes.find(outcome => outcome.status === 'rejected')
  if (failure) throw failure.reason
}

/** The process behind the page asks before it quits, and waits for the answer. */
export function saveDraftsOnRequest(api: Partial<DraftSavingApi>): () => void {
  return (
    api.onSaveDrafts?.(async () => {
      await flushAllDrafts().catch(error => console.error('[nuv-renderer] could not save drafts', error))
      api.notifyDraftsSaved?.()
    }) ?? (() => {})
  )
}
