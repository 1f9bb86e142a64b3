import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AppWindow } from '../platform/desktop/contract'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { TestShell } from './support/test-shell'

let screen: VirtualDesktop
let shell: TestShell
let window: AppWindow

beforeAll(async () => {
  screen = await VirtualDesktop.start()
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
  window = await shell.open({ width: 600, height: 400, x: 100, y: 60, titleBarStyle: 'hidden' })
  window.show()
  await waitUntil('the window has the focus', () => window.isFocused())
})
beforeEach(async () => {
  await inPage(`document.body.innerHTML = '<textarea>some words</textarea><p>and other words</p>'`)
})
afterAll(async () => {
  await shell?.stop()
  await screen.stop()
})

const inPage = (script: string) => shell.run(window.page, script)
const text = () => inPage(`document.querySelector('textarea').value`)

/** Opens the context menu of the text field by the right mouse button, and chooses an item by keyboard. */
async function chooseInField(...keys: string[]): Promise<void> {
  await screen.movePointer(130, 75)
  await screen.run('xdotool', 'click', '3')
  await waitUntil('the menu has the focus', () =>
    shell.desktop.windows.all().some(other => other !== window && other.isFocused()),
  )
  await screen.press(...keys, 'Return')
  await waitUntil('the window has the focus again', () => window.isFocused())
}

test('the context menu of a text field can select all, cut and paste', async () => {
  // Up chooses the last item, "Select all". Down chooses "Cut" where text is selected, and otherwise "Paste".
  await chooseInField('Up')
  await waitUntil('all is selected', async () => (await inPage('String(getSelection())')) === 'some words')
  await chooseInField('Down')
  await expect.poll(text).toBe('')
  await chooseInField('Down')
  await expect.poll(text).toBe('some words')
})

test('the search of the browser finds words and leaves them selected', async () => {
  // The search bar may miss the first letters while it opens, so try repeatedly.
  await waitUntil('the word is found', async () => {
    await screen.press('ctrl+f')
    await waitUntil('the search has the focus', async () => !(await inPage('document.hasFocus()')))
    await screen.type('other')
    await screen.press('Return', 'Escape')
    const isFound = async () => (await inPage('String(getSelection())')) === 'other'
    return waitUntil('the word is selected', isFound, { timeout: 5000 })
  })
  expect(await text()).toBe('some words')
})
