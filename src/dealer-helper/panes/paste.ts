import { setTimeout as delay } from 'node:timers/promises'
import type { WebPage } from '#desktop/contract'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { getDesktop } from '../../main/base/desktop'
import { dealerDebugLog } from '../debug-log'
import type { DealerWindowManager, PastedText } from '../workspace/window-manager'

/** Pause between the click and the paste: a site may replace the clicked element by an editor. */
const CLICK_SETTLES_MS = 60
const PASTE_SETTLES_MS = 200
/**
 * Longest wait for a page to take the pasted text before the clipboard is restored. A busy page needs time,
 * and would otherwise get the old contents. A page that hangs must not keep the clipboard for good.
 */
const PASTE_PATIENCE_MS = 10_000

/**
 * Pastes the text at a point of the site's page. Resolves to false when that fails, mostly because there is
 * no text field, and to `null` when another window is in front of the site there.
 */
export async function pasteIntoPaneBySourceId(
  manager: DealerWindowManager,
  sourceId: DealerSourceId,
  pageX: number,
  pageY: number,
  text: string,
): Promise<boolean | null> {
  const group = manager.findBySourceId(sourceId)
  if (!group?.visible || group.pageView.page.isDestroyed()) return false
  const { page } = group.pageView
  try {
    if (!(await group.pageView.isSeenAt({ x: pageX, y: pageY }))) return null
    manager.shellWindow?.focus()
    page.focus()
    await page.run(clickAt(pageX, pageY))
    await delay(CLICK_SETTLES_MS)
    if (!(await page.takesText())) return false
    await pasteText(manager, page, text)
    return true
  } catch (error) {
    dealerDebugLog('[dealer-helper] pasteIntoPaneBySourceId failed', error)
    return false
  }
}

/**
 * Script that clicks at a point and focuses the field there. A paragraph within an editor can't have the
 * focus, so the editor gets it. At a point without a field, the last field loses the focus, so that the text
 * isn't pasted into it.
 */
const clickAt = (x: number, y: number) => `{
  const target = document.elementFromPoint(${Math.trunc(x)}, ${Math.trunc(y)})
  const field = target?.closest('[contenteditable]') ?? target
  if (field !== document.activeElement) {
    document.activeElement?.blur()
    getSelection()?.removeAllRanges()
  }
  field?.focus()
  target?.click()
}`

async function pasteText(manager: DealerWindowManager, page: WebPage, text: string): Promise<void> {
  const { clipboard } = getDesktop()
  const { pasted } = manager
  // If the clipboard still holds the text of an earlier paste, restore what the user had before that one.
  const isOurs = pasted !== null && (await clipboard.readText()) === pasted.text
  const before = isOurs ? pasted.before : await clipboard.readAll()
  const lent = { text, before }
  manager.pasted = lent
  await clipboard.writeText(text)
  const isTaken = Promise.race([page.edit('paste'), delay(PASTE_PATIENCE_MS, undefined, { ref: false })])
  const putBackSoon = () => setTimeout(() => putBack(manager, lent), PASTE_SETTLES_MS)
  isTaken.then(putBackSoon, putBackSoon)
}

/** Restores the user's clipboard, unless another paste has begun or the user has copied something else. */
async function putBack(manager: DealerWindowManager, lent: PastedText): Promise<void> {
  if (manager.pasted !== lent) return
  manager.pasted = null
  const { clipboard } = getDesktop()
  try {
    if ((await clipboard.readText()) === lent.text) await clipboard.writeAll(lent.before)
  } catch (error) {
    dealerDebugLog('[dealer-helper] the clipboard could not be put back', error)
  }
}
