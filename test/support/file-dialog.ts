import type { VirtualDesktop } from '../../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'

/** Types a path into the file dialog with this title, and confirms it. */
export async function chooseFile(desktop: VirtualDesktop, title: string, file: string): Promise<void> {
  const isOpen = async () => (await desktop.focusedWindow().catch(() => null))?.title.includes(title)
  await waitUntil(`the dialog "${title}" has the focus`, isOpen)
  await desktop.press('ctrl+l', 'ctrl+a')
  await desktop.type(file)
  // The dialog ignores the key while it is still looking up the file, so press it repeatedly.
  await waitUntil('the dialog closes', async () => {
    if (!(await isOpen())) return true
    await desktop.press('Return')
    return false
  })
}
