import type { AppWindow, Messages } from '#desktop/contract'
import { DRAFTS_SAVED, SAVE_DRAFTS } from '#shared/ipc/draft-saving'
import { sendToWindow } from '../base/send-to-page'
import { isWindowAlive } from '../base/windows/recovery'

/**
 * Pages that don't answer within this time are no longer waited for. Converting a long Markdown draft can
 * take seconds.
 */
const LONGEST_WAIT_MS = 5_000

/**
 * Asks a page to save its drafts. Resolves to false when the page couldn't; a page that doesn't answer in
 * time counts as saved.
 */
export async function saveDraftsOf(
  window: AppWindow | null,
  messages: Messages,
  { isPageEnding = true } = {},
): Promise<boolean> {
  if (!isWindowAlive(window) || window.page.isLoading()) return true
  return new Promise(resolve => {
    const stopListening = messages.on(DRAFTS_SAVED, (page, areAllSaved) => {
      if (page === window.page) finish(areAllSaved !== false)
    })
    const stopWatching = window.onClosed(() => finish())
    const timer = setTimeout(() => finish(), LONGEST_WAIT_MS)
    const finish = (areAllSaved = true) => {
      clearTimeout(timer)
      stopWatching()
      stopListening()
      resolve(areAllSaved)
    }
    if (!sendToWindow(window, SAVE_DRAFTS, isPageEnding)) finish()
  })
}
