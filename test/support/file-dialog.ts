import type { VirtualDesktop } from '../../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'

/** Types the file into the dialog of this title. */
export async function chooseFile(desktop: VirtualDesktop, title: string, file: string): Promise<void> {
  const isOpen = async () => (await desktop.focusedWindow().catch(() => null))?.title.includes(title)
  await waitUntil(`the dialog "${title}" has the focus`, isOpen)
  await desktop.press('ctrl+l', 'ctrl+a')
  await desktop.type(file)
  // The dialog takes no answer while it still looks the file up.
  await waitUntil('the dialog closes', async () => {
    if (!(await isOpen())) return true
    await desktop.press('Return')
    return false
  })
}
