// Keeps a list of functions that save drafts, which are the user's latest unsaved input. They all run before
// the page ends, and before an action that needs everything the user has typed.
import type { DraftSavingApi } from '#shared/ipc/draft-saving'

/** Saves a draft. Unless the page is ending, a text that can't be saved as it is may stay a draft. */
export type DraftSaver = (isPageEnding: boolean) => Promise<unknown>

const savers = new Set<DraftSaver>()

export function registerDraftFlusher(saver: DraftSaver): () => void {
  savers.add(saver)
  return () => void savers.delete(saver)
}

/** Saves all drafts, even after one has failed. Then it throws the first error. */
export async function flushAllDrafts(isPageEnding = true): Promise<void> {
  const outcomes = await Promise.allSettled([...savers].map(save => save(isPageEnding)))
  const failure = outcomes.find(outcome => outcome.status === 'rejected')
  if (failure) throw failure.reason
}

/** Saves all drafts at the request of the main process, which waits for the report whether that worked. */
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
