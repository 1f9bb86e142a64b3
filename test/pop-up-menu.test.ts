import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AppWindow, MenuItem } from '../platform/desktop/contract'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { TestShell } from './support/test-shell'

const WHITE = '#FFFFFF'
/** Where the menu opens. `isMenuSeen` looks at a point inside its edge, where nothing else is drawn. */
const PLACE = { x: 300, y: 200 }
const isMenuSeen = async () => (await screen.colorAt(PLACE.x + 80, PLACE.y + 3)) === WHITE

let screen: VirtualDesktop
let shell: TestShell
let window: AppWindow
let chosen: string[]

beforeAll(async () => {
  screen = await VirtualDesktop.start()
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
  shell.desktop.theme.setSource('light')
  window = await shell.open({ width: 800, height: 600, x: 100, y: 60 })
  window.show()
  await waitUntil('the window has the focus', () => window.isFocused())
  shell.desktop.menus.preparePopUp(window)
  expect(shell.desktop.windows.all()).toHaveLength(2)
})
beforeEach(async () => {
  chosen = []
  const command = (label: string, enabled = true): MenuItem => ({
    label,
    enabled,
    click: () => chosen.push(label),
  })
  shell.desktop.menus.popUp(
    [command('Back', false), command('Reload'), { type: 'separator' }, command('Copy')],
    window,
    PLACE,
  )
  await waitUntil('the menu is seen', isMenuSeen)
  await waitUntil('the menu has the focus', () => !window.isFocused())
  expect(shell.desktop.windows.all()).toHaveLength(2)
})
afterAll(async () => {
  await shell?.stop()
  await screen.stop()
})

async function expectClosed(): Promise<void> {
  await waitUntil('the window has the focus again', () => window.isFocused())
  await waitUntil('the menu is gone', async () => !(await isMenuSeen()))
}

test.each([
  ['the keyboard goes past what is disabled', ['Down', 'Down', 'Return'], ['Copy']],
  ['and around', ['Up', 'Down', 'space'], ['Reload']],
  ['Escape chooses nothing', ['Down', 'Escape'], []],
])('%s', async (_, keys, expected) => {
  await screen.press(...keys)
  await expectClosed()
  expect(chosen).toEqual(expected)
})

test('a click chooses a menu item, but not a disabled one', async () => {
  await screen.click(PLACE.x + 40, PLACE.y + 18)
  await screen.click(PLACE.x + 40, PLACE.y + 46)
  await expectClosed()
  expect(chosen).toEqual(['Reload'])
})

test('a click anywhere beside the menu closes it', async () => {
  await screen.click(1200, 700)
  await expectClosed()
  expect(chosen).toEqual([])
})
