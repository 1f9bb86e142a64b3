// Channels by which the main process asks a page to save its drafts: before the application quits, since
// unsaved drafts would be lost with the page, and before the main process changes the same data. Only the
// bridge and `main/app` use these names, so they aren't in the channel table.
export const SAVE_DRAFTS = 'nuv:__save-drafts'
export const DRAFTS_SAVED = 'nuv:__drafts-saved'

export interface DraftSavingApi {
  /**
   * Sets the listener for when the main process wants all drafts saved. It must save them and then call
   * `notifyDraftsSaved`. If `isPageEnding` is false, a text that can't be saved as it is may stay a draft.
   */
  onSaveDrafts(listener: (isPageEnding: boolean) => void): () => void
  /** `areAllSaved` is false when a draft could not be saved. */
  notifyDraftsSaved(areAllSaved?: boolean): void
}
