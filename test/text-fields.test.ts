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

/** By the right button and the keyboard. */
async function chooseInField(...keys: string[]): Promise<void> {
  await screen.movePointer(130, 75)
  await screen.run('xdotool', 'click', '3')
  await waitUntil('the menu has the keys', () =>
    shell.desktop.windows.all().some(other => other !== window && other.isFocused()),
  )
  await screen.press(...keys, 'Return')
  await waitUntil('the window has them again', () => window.isFocused())
}

test('a field offers what any field does', async () => {
  // Nothing is selected, so the way from the end is the same as that from the start.
  await chooseInField('Up')
  await waitUntil('all is selected', async () => (await inPage('String(getSelection())')) === 'some words')
  await chooseInField('Down')
  await expect.poll(text).toBe('')
  await chooseInField('Down')
  await expect.poll(text).toBe('some words')
})

test('words are found by the search of the browser, which leaves them selected', async () => {
  // The search may miss the first letters while it opens.
  await waitUntil('it is found', async () => {
    await screen.press('ctrl+f')
    await waitUntil('the search has the keys', async () => !(await inPage('document.hasFocus()')))
    await screen.type('other')
    await screen.press('Return', 'Escape')
    const isFound = async () => (await inPage('String(getSelection())')) === 'other'
    return waitUntil('it is selected', isFound, { timeout: 5000 })
  })
  expect(await text()).toBe('some words')
})
