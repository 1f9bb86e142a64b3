// What the user typed last is often not saved yet. Whoever holds such a draft registers how to save it, and
// whoever is about to end the page, or needs what the user has typed, saves them all.
import type { DraftSavingApi } from '#shared/ipc/draft-saving'

/** While the page goes on, what can't be saved as it is stays a draft. */
export type DraftSaver = (isPageEnding: boolean) => Promise<unknown>

const savers = new Set<DraftSaver>()

export function registerDraftFlusher(saver: DraftSaver): () => void {
  savers.add(saver)
  return () => void savers.delete(saver)
}

/** Waits for all of them, also after one has failed, and then fails with the first failure. */
export async function flushAllDrafts(isPageEnding = true): Promise<void> {
  const outcomes = await Promise.allSettled([...savers].map(save => save(isPageEnding)))
  const failure = outcomes.find(outcome => outcome.status === 'rejected')
  if (failure) throw failure.reason
}

/** The process behind the page waits for the answer. */
export function saveDraftsOnRequest(api: Partial<DraftSavingApi>): () => void {
  return (
    api.onSaveDrafts?.(async isPageEnding => {
      const areAllSaved = await flushAllDrafts(isPageEnding).then(
        () => true,
        error => {
          console.error('[nuv-renderer] could not save drafts', error)
          return false
        },
      )
      api.notifyDraftsSaved?.(areAllSaved)
    }) ?? (() => {})
  )
}
