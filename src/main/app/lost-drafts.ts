import type { AppWindow, Dialogs } from '#desktop/contract'
import { mt } from '../base/language'
import { showMainWindow } from './windows/reveal'

/**
 * Asks the user whether the application may quit although a page couldn't save its drafts. Resolves to true
 * without an answer when the page is closed, since its drafts are lost then.
 */
export async function mayLoseDraftsOf(
  window: AppWindow | null,
  dialogs: Pick<Dialogs, 'message'>,
): Promise<boolean> {
  const pageGone = new AbortController()
  const stopWatching = window?.onClosed(() => pageGone.abort())
  const [stay, quit] = [0, 1]
  const answer = await dialogs
    .message(
      {
        type: 'warning',
        buttons: [mt('取消'), mt('仍要退出')],
        defaultId: stay,
        cancelId: stay,
        title: mt('退出 Nuvra'),
        message: mt('最近的修改无法保存，磁盘可能已满。'),
        detail: mt('现在退出，这些修改会丢失。'),
        signal: pageGone.signal,
      },
      window?.isVisible() ? window : null,
    )
    // If the dialog can't be shown, the application quits: otherwise it never could.
    .catch(() => quit)
  stopWatching?.()
  if (answer === quit || pageGone.signal.aborted) return true
  // Show the main window, where the user can still copy the unsaved text.
  showMainWindow(window)
  return false
}
