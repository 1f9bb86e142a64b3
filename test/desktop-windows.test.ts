import { setTimeout as delay } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppWindow } from '../platform/desktop/contract'
import type { TextEditor } from '../platform/virtual-desktop/text-editor'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { TestShell } from './support/test-shell'

let screen: VirtualDesktop
let shell: TestShell
let editor: TextEditor

beforeAll(async () => {
  screen = await VirtualDesktop.start()
  editor = await screen.openEditor()
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
})
afterAll(async () => {
  await shell?.stop()
  await screen.stop()
})

/** Options of an overlay that covers a part of the editor. */
const OVERLAY = {
  width: 200,
  height: 100,
  x: 400,
  y: 400,
  frame: false,
  transparent: true,
  focusable: false,
  alwaysOnTop: true,
}

/** Whether a point of the screen shows the page of the test, which is green. */
const isGreen = (x: number, y: number) => async () => (await screen.colorAt(x, y)) === '#008000'

const idOf = (window: AppWindow) => String(Buffer.from(window.nativeHandle()).readUInt32LE())

async function closeAsItsUser(window: AppWindow): Promise<void> {
  window.show()
  await waitUntil('the window has the focus', () => window.isFocused())
  await screen.press('alt+F4')
}

test('the user can go on typing while overlays appear, crash and appear again', async () => {
  const sentence = 'every key counts'
  const typing = editor.type(sentence)
  for (let round = 0; round < 2; round++) {
    const overlay = await shell.open(OVERLAY)
    overlay.showInactive()
    await waitUntil('the overlay is seen', isGreen(480, 420))
    const gone = new Promise(resolve => overlay.page.onGone(resolve))
    await overlay.loadUrl('chrome://crash').catch(() => {})
    await gone
    overlay.destroy()
  }
  await typing
  expect(await editor.hasFocus()).toBe(true)
  await editor.waitForText(sentence)
})

test('an overlay takes clicks only in its visible part, and never takes the focus', async () => {
  const overlay = await shell.open(OVERLAY)
  await shell.run(overlay.page, `globalThis.clicks = 0; addEventListener('click', () => clicks++); 0`)
  overlay.setShape([{ x: 0, y: 0, width: 200, height: 40 }])
  overlay.showInactive()
  await waitUntil('the overlay is seen', isGreen(480, 420))
  expect(await isGreen(480, 460)()).toBe(false)

  await screen.click(480, 460)
  await screen.click(480, 420)
  await waitUntil('the click has arrived', async () => (await shell.run(overlay.page, 'clicks')) === 1)
  overlay.setIgnoreMouse(true)
  await screen.click(480, 420)
  overlay.setIgnoreMouse(false)
  await screen.click(480, 420)
  await waitUntil('the next click has arrived', async () => (await shell.run(overlay.page, 'clicks')) === 2)
  expect(await editor.hasFocus()).toBe(true)

  // When the size changes, Chromium removes the shape of the window, which has to be applied again.
  overlay.setBounds({ width: 300, height: 110 })
  overlay.setShape([{ x: 0, y: 0, width: 300, height: 40 }])
  await waitUntil('the overlay has grown', isGreen(680, 420))
  expect(await isGreen(480, 460)()).toBe(false)
  overlay.hide()
  await waitUntil('the overlay is gone', async () => !(await isGreen(480, 420)()))
  overlay.destroy()
})

test('an overlay with a text field can take the focus, and gives it back when it is hidden', async () => {
  const overlay = await shell.open({ ...OVERLAY, focusable: true })
  await shell.run(
    overlay.page,
    `document.body.append(document.createElement('input')); document.querySelector('input').focus(); 0`,
  )
  overlay.show()
  await waitUntil('the overlay has the focus', () => overlay.isFocused())
  await screen.type('search')
  await shell.run(overlay.page, `navigator.clipboard.writeText('copied by a page')`)
  expect(await shell.run(overlay.page, 'navigator.clipboard.readText()')).toBe('copied by a page')
  await waitUntil(
    'the text has arrived',
    async () => (await shell.run(overlay.page, `document.querySelector('input').value`)) === 'search',
  )
  overlay.hide()
  await waitUntil('the editor has the focus again', () => editor.hasFocus())
  expect(overlay.isFocused()).toBe(false)
  overlay.destroy()
})

test('the application decides whether a window stays when the user closes it, and each event comes once', async () => {
  const [kept, closed] = [await shell.open(), await shell.open()]
  const events: string[] = []
  for (const [name, window] of Object.entries({ kept, closed })) {
    window.onClose(() => events.push(`${name} close`))
    window.onClosed(() => events.push(`${name} closed`))
  }
  kept.onClose(event => {
    if (events.length > 3) return
    event.preventDefault()
    kept.hide()
  })
  await closeAsItsUser(kept)
  await waitUntil('the window is hidden', () => !kept.isVisible())
  await closeAsItsUser(closed)
  await waitUntil('the window is closed', () => closed.isDestroyed())
  expect(await shell.run(kept.page, `'still here'`)).toBe('still here')

  kept.show()
  await waitUntil('the window is back', async () =>
    (await screen.visibleWindows()).some(({ title }) => title === 'Test page'),
  )
  kept.close()
  expect(kept.isDestroyed()).toBe(true)
  await waitUntil('no window is left', async () =>
    (await screen.visibleWindows()).every(({ title }) => title !== 'Test page'),
  )
  expect(events).toEqual(['kept close', 'closed close', 'closed closed', 'kept close', 'kept closed'])
  expect(await shell.run((await shell.open()).page, `'the browser lives on'`)).toBe('the browser lives on')
})

test('a window reports its size, its focus and that the user has minimised it', async () => {
  const window = await shell.open({ minWidth: 300, minHeight: 200 })
  window.show()
  await waitUntil('the window has the focus', () => window.isFocused())
  const id = idOf(window)
  await screen.run('xdotool', 'windowsize', id, '500', '350', 'windowmove', id, '200', '100')
  await waitUntil(
    'the new size is known',
    () => window.contentSize().width === 500 && window.contentSize().height === 350,
  )
  const hasFocus = () => shell.run(window.page, 'document.hasFocus()')
  await waitUntil('its page has the focus', hasFocus)
  await screen.run('xdotool', 'windowminimize', id)
  await waitUntil('the window is minimised', () => window.isMinimized())
  await waitUntil('its page has lost the focus', async () => !(await hasFocus()))
  window.restore()
  await waitUntil('its page has the focus again', hasFocus)
  window.hide()
  await waitUntil('its page has lost the focus', async () => !(await hasFocus()))
  window.show()
  await waitUntil('its page has the focus again', hasFocus)
  await editor.focus()
  await waitUntil('the window has lost the focus', () => !window.isFocused())
  window.destroy()
})

test('a window as large as the screen keeps its title bar visible, however often it is shown', async () => {
  const window = await shell.open({ width: 1280, height: 800, minWidth: 1280, minHeight: 800 })
  window.center()
  for (let round = 0; round < 3; round++) {
    // A busy window manager puts its frame around the window only after the window has read its bounds.
    screen.windowManager.kill('SIGSTOP')
    window.show()
    await delay(400)
    const unframed = window.bounds()
    screen.windowManager.kill('SIGCONT')
    expect(unframed).toEqual({ x: 0, y: 0, width: 1280, height: 800 })
    await waitUntil('the window is seen', isGreen(640, 790))
    expect(await isGreen(640, 3)()).toBe(false)
    expect(window.bounds()).toEqual({ x: 0, y: 0, width: 1280, height: 800 })
    await waitUntil('the page fills the frame', async () => {
      const page = await shell.run(window.page, '({ width: innerWidth, height: innerHeight })')
      const frame = await screen.run('xprop', '-id', idOf(window), '_NET_FRAME_EXTENTS')
      const [left, right, top, bottom] = frame.match(/\d+/g)!.map(Number)
      return isDeepStrictEqual(page, { width: 1280 - left! - right!, height: 800 - top! - bottom! })
    })
    window.hide()
    await waitUntil('the window is gone', async () => !(await isGreen(640, 790)()))
  }
  window.destroy()
})

test('a page gets the keys that the application doesn’t handle, and the browser itself reacts to none', async () => {
  const otherWindows = async () =>
    (await screen.visibleWindows()).filter(({ title }) => title !== 'Test page').length
  const before = await otherWindows()
  const window = shell.desktop.windows.create({ width: 400, height: 300, page: { bridge: 'test' } })
  window.page.onKey((event, { type, code, control }) => {
    if (type === 'keyDown' && control && code === 'KeyR') event.preventDefault()
  })
  await window.loadUrl('http://nuv.localhost/index.html')
  await shell.run(
    window.page,
    `globalThis.keys = []; addEventListener('keydown', event => keys.push(event.key)); 0`,
  )
  window.focus()
  await waitUntil('the window has the focus', () => window.isFocused())
  await screen.press('ctrl+r', 'ctrl+t', 'ctrl+n', 'ctrl+w', 'F5', 'ctrl+plus', 'x')
  await waitUntil('the last key has arrived', () => shell.run(window.page, `keys.includes('x')`))
  const keys = (await shell.run(window.page, 'keys')) as string[]
  expect(keys.filter(key => !['Control', 'Shift'].includes(key))).toEqual(['t', 'n', 'w', 'F5', '+', 'x'])
  expect(await shell.run(window.page, 'devicePixelRatio')).toBe(1)
  expect(await otherWindows()).toBe(before)
  window.destroy()
})

test('copying and pasting also work with a keyboard layout without Latin letters', async () => {
  const window = await shell.open()
  window.show()
  await shell.run(
    window.page,
    `document.body.innerHTML = '<input id="field" value="слово ">'; field.select()`,
  )
  await waitUntil('the window has the focus', () => window.isFocused())
  await screen.run('setxkbmap', 'ru')
  const [c, v] = [54, 55]
  await screen.press(`ctrl+${c}`, 'End', `ctrl+${v}`)
  await waitUntil(
    'the field has the word twice',
    async () => (await shell.run(window.page, 'field.value')) === 'слово слово ',
  )
  await screen.run('setxkbmap', 'us')
  window.destroy()
})

test('a window opens even while the application and the window manager are blocked', async () => {
  screen.windowManager.kill('SIGSTOP')
  const opening = shell.open()
  // Blocks this process while Chromium creates the window and asks the window manager to show it.
  await delay(10)
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000)
  await delay(100)
  screen.windowManager.kill('SIGCONT')
  const window = await opening
  window.show()
  await waitUntil('the window has the focus', () => window.isFocused())
  window.destroy()
})

test('a window that is shown without activating it leaves the focus to the editor, and stays above its parent', async () => {
  const parent = await shell.open()
  const child = await shell.open({ parent, modal: true, width: 200, height: 150 })
  await editor.focus()
  parent.showInactive()
  child.showInactive()
  await waitUntil(
    'both windows are visible',
    async () => (await screen.visibleWindows()).filter(({ title }) => title === 'Test page').length === 2,
  )
  expect(await editor.hasFocus()).toBe(true)
  await waitUntil(
    'no page shows a cursor',
    async () =>
      !(await shell.run(parent.page, 'document.hasFocus()')) &&
      !(await shell.run(child.page, 'document.hasFocus()')),
  )
  const owner = await screen.run('xprop', '-id', idOf(child), 'WM_TRANSIENT_FOR')
  expect(owner).toContain(`0x${Number(idOf(parent)).toString(16)}`)
  child.destroy()
  parent.destroy()
})
