import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Host, initHost } from '../../base/host'
import { mainState } from '../../base/state'
import { type FakeDesktop, fakeDisplay, installFakeDesktop } from '../../base/testing/fake-desktop'
import type { FakeWindow } from '../../base/testing/fake-windows'
import { sampleSnapshot } from '../../base/testing/sample-snapshot'
import { createWindows } from './create'
import { applyMainWindowSizing, keepMainWindowOnScreen, revealMainWindow, showMainWindow } from './reveal'

const signedIn = sampleSnapshot()
const signedOut = { ...signedIn, auth: { ...signedIn.auth, status: 'unauthenticated' as const } }

let desktop: FakeDesktop
let window: FakeWindow

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  desktop = installFakeDesktop()
  desktop.theme.systemIsDark = true
  initHost({ broadcastSnapshot: async () => broadcast(signedOut) } as Partial<Host> as Host)
  await createWindows({ theme: 'system' })
  window = mainState.mainWindow as FakeWindow
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function broadcast(snapshot: typeof signedIn) {
  mainState.lastBroadcastedSnapshot = snapshot
  revealMainWindow()
  return snapshot
}

const appearance = () => ({
  ...window.contentSize(),
  visible: window.isVisible(),
  resizable: window.isResizable,
})

test('the main window is small for the sign-in and large afterwards, and stays hidden once the user has closed it', () => {
  expect(window.page.address).toBe('http://nuv.localhost/index.html?theme=dark')
  expect(window.isVisible()).toBe(false)
  window.emit('readyToShow')
  expect(appearance()).toEqual({ width: 1000, height: 672, visible: true, resizable: false })

  broadcast(signedIn)
  applyMainWindowSizing(window, false)
  expect(window.isVisible()).toBe(false)
  vi.advanceTimersByTime(150)
  expect(appearance()).toEqual({ width: 1280, height: 860, visible: true, resizable: true })

  window.close()
  broadcast({ ...signedIn })
  expect([window.isDestroyed(), window.isVisible()]).toEqual([false, false])
})

test('after the sign-in the main window neither takes the focus from another application nor covers it', () => {
  const lower = vi.spyOn(window, 'moveToBottom')
  window.emit('readyToShow')
  desktop.windows.giveFocus(window, false)
  applyMainWindowSizing(window, false)
  broadcast(signedIn)
  vi.advanceTimersByTime(150)
  expect([window.isVisible(), window.isFocused()]).toEqual([true, false])
  expect(lower).toHaveBeenCalledOnce()
})

test('the main window is no larger than the screen', () => {
  desktop.screen.all = [fakeDisplay(1, { x: 0, y: 0, width: 1366, height: 740 })]
  broadcast(signedIn)
  window.emit('readyToShow')
  expect(window.contentSize()).toEqual({ width: 1280, height: 740 })
})

test.each([
  ['stays where its user has put it', { x: -500, y: 300 }, 1920, { x: -500, y: 300 }],
  ['comes back from a display that is gone', { x: 2200, y: 300 }, 1920, { x: 640, y: 220 }],
  ['fits a smaller display', { x: 100, y: 0 }, 1366, { x: 86, y: 0, height: 740 }],
])('when displays change, the main window %s', (_, place, width, expected) => {
  const display = (id: number, x: number, width: number, height: number) =>
    fakeDisplay(id, { x, y: 0, width, height })
  desktop.screen.all = [display(1, 0, 1920, 1080), display(2, 1920, 1920, 1080)]
  broadcast(signedIn)
  window.emit('readyToShow')
  window.setBounds(place)
  window.hide()
  desktop.screen.all = [display(1, 0, width, width === 1920 ? 1080 : 740)]
  keepMainWindowOnScreen()
  expect(window.bounds()).toEqual({ width: 1280, height: 860, ...expected })
})

test('a new main window isn’t shown before its own page is ready', async () => {
  window.emit('readyToShow')
  window.destroy()
  await createWindows({ theme: 'light' })
  window = mainState.mainWindow as FakeWindow
  broadcast(signedIn)
  expect(window.isVisible()).toBe(false)
  window.emit('readyToShow')
  expect(window.isVisible()).toBe(true)
})

test('closing the main window without signing in quits the application', () => {
  broadcast(signedOut)
  window.close()
  expect([window.isVisible(), desktop.app.quits]).toEqual([false, 1])
})

test('a crashed page is reloaded at once, also in a hidden window, but only a few times a minute', () => {
  const reload = vi.spyOn(window.page, 'reload')
  expect(window.isVisible()).toBe(false)
  window.page.crash()
  expect(reload).toHaveBeenCalledTimes(1)
  for (let count = 0; count < 3; count++) window.page.crash()
  expect(reload).toHaveBeenCalledTimes(3)
  vi.advanceTimersByTime(60_000)
  showMainWindow()
  expect(window.page.isCrashed()).toBe(false)
})

test.each([
  ['http://nuv.localhost/index.html?theme=light#/notes', 'goes on', []],
  ['http://nuv.localhost/other.html', 'is stopped', ['http://nuv.localhost/other.html']],
  ['https://example.com/a', 'is stopped', ['https://example.com/a']],
  ['mailto:someone@example.com', 'is stopped', ['mailto:someone@example.com']],
  ['file:///etc/passwd', 'is stopped', []],
  ['nonsense', 'is stopped', []],
])('when a page navigates to %s, that %s', (url, outcome, opened) => {
  expect(window.page.isPrevented('navigation', url)).toBe(outcome === 'is stopped')
  expect(desktop.opened).toEqual(opened)
  window.page.emit('windowWanted', url)
  expect(desktop.opened.length).toBe(/^(http|mailto)/.test(url) ? opened.length + 1 : 0)
})

test('shortcuts of the browser do nothing, Ctrl+comma opens the settings, and Ctrl+Q quits', () => {
  const press = (key: string, members = {}) =>
    window.page.isPrevented('key', {
      type: 'keyDown',
      key,
      code: '',
      control: true,
      alt: false,
      shift: false,
      meta: false,
      ...members,
    })
  expect(['r', '=', '+', '-', 'c'].map(key => press(key))).toEqual([true, true, true, true, false])
  expect(press('r', { control: false })).toBe(false)
  press(',')
  expect(window.page.received('nuv:menu-command')).toEqual(['navigate:settings'])
  press('q', { shift: true })
  expect(desktop.app.quits).toBe(0)
  press('q')
  expect(desktop.app.quits).toBe(1)
})
