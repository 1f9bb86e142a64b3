import { setTimeout as delay } from 'node:timers/promises'
import type { WebPage } from '#desktop/contract'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { getDesktop } from '../../main/base/desktop'
import { dealerDebugLog } from '../debug-log'
import type { DealerWindowManager, PastedText } from '../workspace/window-manager'

/** A site may put an editor in the place of what was clicked. */
const CLICK_SETTLES_MS = 60
const PASTE_SETTLES_MS = 200
/** A busy page takes its time, and would get what the clipboard held before. One that hangs must not keep it for good. */
const PASTE_PATIENCE_MS = 10_000

/** Pastes the text where the point of the site's page is. False when no field takes it there. */
export async function pasteIntoPaneBySourceId(
  manager: DealerWindowManager,
  sourceId: DealerSourceId,
  pageX: number,
  pageY: number,
  text: string,
): Promise<boolean> {
  const group = manager.findBySourceId(sourceId)
  if (!group?.visible || group.pageView.page.isDestroyed()) return false
  const { page } = group.pageView
  try {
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

/** A paragraph within an editor takes no focus itself. Beside all fields the text must not land in the last one. */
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
  // Another site may still be taking its text: then what the user had there is known from that.
  const isOurs = pasted !== null && (await clipboard.readText()) === pasted.text
  const before = isOurs ? pasted.before : await clipboard.readAll()
  const lent = { text, before }
  manager.pasted = lent
  await clipboard.writeText(text)
  const isTaken = Promise.race([page.edit('paste'), delay(PASTE_PATIENCE_MS, undefined, { ref: false })])
  const putBackSoon = () => setTimeout(() => putBack(manager, lent), PASTE_SETTLES_MS)
  isTaken.then(putBackSoon, putBackSoon)
}

/** Unless a later text lies there, or the user has copied something meanwhile. */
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
