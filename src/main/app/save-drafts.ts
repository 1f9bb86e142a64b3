import type { AppWindow, Messages } from '#desktop/contract'
import { DRAFTS_SAVED, SAVE_DRAFTS } from '#shared/ipc/draft-saving'
import { sendToWindow } from '../base/send-to-page'
import { isWindowAlive } from '../base/windows/recovery'

/** A long text that was written as Markdown takes a slow computer a while. */
const LONGEST_WAIT_MS = 5_000

/**
 * Lets a page store what the user typed last, and tells whether it could. A page that doesn't answer is not waited for.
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
