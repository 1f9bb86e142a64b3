// What a page has not saved yet is lost with it, so the process behind it asks before it quits, or changes the same
// things itself. Only the bridge and `main/app` know these names: they are no part of the channel table.
export const SAVE_DRAFTS = 'nuv:__save-drafts'
export const DRAFTS_SAVED = 'nuv:__drafts-saved'

export interface DraftSavingApi {
  /** The listener saves everything that is still a draft, then calls `notifyDraftsSaved`. */
  onSaveDrafts(listener: (isPageEnding: boolean) => void): () => void
  /** False when something could not be saved. */
  notifyDraftsSaved(areAllSaved?: boolean): void
}
