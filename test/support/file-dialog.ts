import type { VirtualDesktop } from '../../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'

/** Types a path into the file dialog with this title, and confirms it. */
export async function chooseFile(desktop: VirtualDesktop, title: string, file: string): Promise<void> {
  const isOpen = async () => (await desktop.focusedWindow().catch(() => null))?.title.includes(title)
  await waitUntil(`the dialog "${title}" has the focus`, isOpen)
  const closesByReturn = async () => {
    if (!(await isOpen())) return true
    await desktop.press('Return')
    return false
  }
  await waitUntil('the dialog closes', async () => {
    await desktop.press('ctrl+l', 'ctrl+a')
    await desktop.type(file)
    // Deletes what the dialog has put behind the cursor to complete the path.
    await desktop.press('shift+End', 'Delete')
    // The dialog ignores Return while it is still looking up the file, so press it repeatedly. If that doesn't
    // help, the dialog wasn't ready yet for the other keys.
    return waitUntil('the dialog has accepted the path', closesByReturn, { timeout: 3_000 })
  })
}
