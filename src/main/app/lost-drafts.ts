import type { AppWindow, Dialogs } from '#desktop/contract'
import { mt } from '../base/language'
import { showMainWindow } from './windows/reveal'

/** Asks whether the application may end without what a page could not save. Once the page is gone, so is that. */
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
    // Where nothing can be asked, a quit would never end.
    .catch(() => quit)
  stopWatching?.()
  if (answer === quit || pageGone.signal.aborted) return true
  // There the words can still be copied.
  showMainWindow(window)
  return false
}
