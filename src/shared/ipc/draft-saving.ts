// What a page has not saved yet is lost with it, so the process behind it asks before it quits. Only the bridge
// and the quit know these names: they are no part of the channel table.
export const SAVE_DRAFTS = 'nuv:__save-drafts'
export const DRAFTS_SAVED = 'nuv:__drafts-saved'

export interface DraftSavingApi {
  /** The listener saves everything that is still a draft, then calls `notifyDraftsSaved`. */
  onSaveDrafts(listener: () => void): () => void
  notifyDraftsSaved(): void
}
