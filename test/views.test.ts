import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { AppWindow, Rectangle, View } from '../platform/desktop/contract'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { X11Connection } from '../platform/x11/connection'
import { TestShell } from './support/test-shell'

const URL = 'http://nuv.localhost/index.html'
const LEFT = { x: 100, y: 100, width: 400, height: 300 }
const RIGHT = { x: 600, y: 100, width: 400, height: 300 }

let screen: VirtualDesktop
let shell: TestShell
beforeAll(async () => {
  screen = await VirtualDesktop.start()
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
})
afterAll(async () => {
  await shell?.stop()
  await screen.stop()
})

/** Opens a window as large as the screen, to which the tests add several pages. */
async function openStage(): Promise<AppWindow> {
  const stage = await shell.open({ x: 0, y: 0, width: 1280, height: 800, frame: false })
  // Adds a word to the page, since a window waits ten seconds for a page that shows nothing.
  await shell.run(stage.page, `document.body.append('a stage')`)
  stage.show()
  await waitUntil('the window has the focus', () => stage.isFocused())
  return stage
}

/** Adds a page to the window, with a background colour and a text field at its top. */
async function openView(stage: AppWindow, bounds: Rectangle, color: string): Promise<View> {
  const view = stage.addView({ bounds, page: { bridge: 'test' } })
  await view.page.loadUrl(URL)
  await paint(view, color)
  return view
}

async function paint(view: View, color: string): Promise<void> {
  await shell.run(
    view.page,
    `document.body.style.background = '${color}'
    document.body.innerHTML = '<input id="field" style="width: 100%">'`,
  )
  const { x, y } = view.bounds()
  await waitUntil('the view is seen', isColor(x + 200, y + 200, color))
}

const isColor = (x: number, y: number, color: string) => async () => (await screen.colorAt(x, y)) === color
const written = (view: View) => shell.run(view.page, 'field.value')

test('keys go to the view that the user has clicked, wherever the pointer is, even after switching windows', async () => {
  const stage = await openStage()
  const left = await openView(stage, LEFT, '#000080')
  const right = await openView(stage, RIGHT, '#800000')

  await screen.click(120, 110)
  await waitUntil('the left page has the focus', () => shell.run(left.page, 'document.hasFocus()'))
  await screen.movePointer(620, 110)
  // Although one of its views has the focus, the window is still the active one for Alt+Tab and Alt+F4.
  const handle = Buffer.from(stage.nativeHandle()).readUInt32LE().toString(16)
  expect(await screen.run('xprop', '-root', '_NET_ACTIVE_WINDOW')).toContain(`0x${handle}`)
  await screen.type('one')
  await waitUntil('the text has arrived', async () => (await written(left)) === 'one')
  expect(await shell.run(right.page, 'document.hasFocus()')).toBe(false)

  const editor = await screen.openEditor()
  await waitUntil('the window has lost the focus', () => !stage.isFocused())
  stage.focus()
  await waitUntil('the left page has the focus again', () => shell.run(left.page, 'document.hasFocus()'))
  await screen.type('two')
  await waitUntil('the text has arrived', async () => (await written(left)) === 'onetwo')

  left.hide()
  await waitUntil("the window's own page has the focus", () => shell.run(stage.page, 'document.hasFocus()'))
  expect([await written(right), stage.isFocused(), await editor.hasFocus()]).toEqual(['', true, false])
  stage.destroy()
})

test('the page of a window fills the window, even when it opens while Chromium is starting', async () => {
  const display = screen.environment.DISPLAY
  // Starts Chromium four times, because the fault that this test looks for appears only sometimes.
  const shells = await Promise.all([1, 2, 3, 4].map(() => TestShell.start({ display })))
  const sizes = shells.map(async shell => {
    const { page } = await shell.open({ width: 1000, height: 600, frame: false, show: true })
    const isFilled = () => shell.run(page, 'innerWidth === 1000 && innerHeight === 600')
    await waitUntil('the page fills the window', isFilled).finally(() => shell.stop())
  })
  await Promise.all(sizes)
})

test('views and overlays return to their places when the window manager moves them late', async () => {
  const display = await X11Connection.open(screen.environment.DISPLAY)
  const stage = await openStage()
  const view = await openView(stage, LEFT, '#000080')
  const overlay = await shell.open({ ...RIGHT, frame: false, alwaysOnTop: true, show: true })
  for (const [{ page }, place] of [
    [view, LEFT],
    [overlay, RIGHT],
  ] as const) {
    await shell.run(page, `document.title = 'At ${place.x}'`)
    const found = await waitUntil('the window is found', () =>
      screen.run('xdotool', 'search', '--name', `At ${place.x}`),
    )
    const window = Number(found)
    const isInPlace = async () => {
      const { destX, destY } = await display.ask<{ destX: number; destY: number }>(reply =>
        display.client.TranslateCoordinates(window, display.root, 0, 0, reply),
      )
      return destX === place.x && destY === place.y
    }
    await waitUntil('the window is in its place', isInPlace)
    display.client.ReparentWindow(window, display.root, 900, 600)
    await waitUntil('the window is back in its place', isInPlace)
  }
  overlay.destroy()
  stage.destroy()
  display.close()
})

test('a full-screen element fills only the view of its page, until the user presses Escape', async () => {
  const stage = await openStage()
  const view = await openView(stage, LEFT, '#000080')
  await shell.run(view.page, `field.onclick = () => field.requestFullscreen(); 0`)
  const isFull = () => shell.run(view.page, '!!document.fullscreenElement')
  await screen.click(200, 110)
  await waitUntil('the field fills the view', isFull)
  await screen.press('Escape')
  await waitUntil('the page is back', async () => !(await isFull()))
  stage.destroy()
})

test('while a site asks the user for a text, its page stays visible', async () => {
  const stage = await openStage()
  const site = stage.addView({ bounds: { ...LEFT, width: 200 }, page: {} })
  await site.page.loadUrl(URL)
  await site.page.run(`document.body.style.background = '#008000'; document.title = 'Tea'`)
  const isSeen = isColor(110, 390, '#008000')
  await waitUntil('the page is seen', isSeen)
  void site.page.run(`setTimeout(() => (document.title = prompt('A new name?\\0', document.title)))`)
  await waitUntil('the question has the focus', () => !stage.isFocused())
  expect(await isSeen(), 'what the browser lays over it is not').toBe(true)
  await screen.type('Cake')
  await screen.press('Return')
  await waitUntil('the page has the answer', () => site.page.title() === 'Cake')
  await waitUntil('the page is seen', isSeen)
  stage.destroy()
})

test('a site can’t show its question while the user is typing in another window', async () => {
  const stage = await openStage()
  const site = stage.addView({ bounds: LEFT, page: {} })
  await site.page.loadUrl(URL)
  const editor = await screen.openEditor()
  await editor.focus()
  const known = (await screen.visibleWindows()).map(({ id }) => id)
  void site.page.run(`setTimeout(() => (document.title = confirm('Delete all?') ? 'Gone' : 'Kept'))`)
  const isAsked = async () => (await screen.visibleWindows()).some(({ id }) => !known.includes(id))
  await expect(waitUntil('the site asks its question', isAsked, { timeout: 1000 })).rejects.toThrow()
  stage.focus()
  await waitUntil('the site asks its question', isAsked)
  await waitUntil('the question has the focus', () => !stage.isFocused())
  await screen.press('Escape')
  await waitUntil('the page has the answer', () => site.page.title() === 'Kept')
  stage.destroy()
})

test('the file dialog of a site stays above the window until the user closes it', async () => {
  const stage = await openStage()
  const site = stage.addView({ bounds: LEFT, page: {} })
  await site.page.loadUrl(URL)
  await site.page.run(`document.body.style.background = '#008000'
    document.body.innerHTML = '<input type="file" style="width: 100%; height: 100px">'
    document.querySelector('input').oncancel = () => (document.title = 'No file')`)
  await waitUntil('the site is seen', isColor(110, 390, '#008000'))
  // A click that comes before the site listens has no effect, so click repeatedly.
  await waitUntil('the dialog opens', async () => {
    await screen.click(110, 110)
    return waitUntil('the dialog has the focus', () => !stage.isFocused(), { timeout: 5000 })
  })
  const besideDialog = { x: 1275, y: 5 }
  await waitUntil('the dialog is closed by its key', async () => {
    await screen.click(besideDialog.x, besideDialog.y)
    await screen.press('Escape')
    return site.page.title() === 'No file'
  })
  stage.destroy()
})

test('a site with an open print dialog doesn’t count as hanging', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const stage = await openStage()
  const site = stage.addView({ bounds: LEFT, page: {} })
  const onUnresponsive = vi.fn()
  site.page.onUnresponsive(onUnresponsive)
  await site.page.loadUrl(URL)
  await site.page.run(
    `addEventListener('beforeprint', () => (location.hash = 'printing')); setTimeout(print)`,
  )
  await waitUntil('the print dialog opens', () => site.page.url().endsWith('#printing'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onUnresponsive).not.toHaveBeenCalled()
  stage.destroy()
})

test('a site that keeps changing its title reports only a few of the titles, and the last one', async () => {
  const stage = await openStage()
  const site = stage.addView({ bounds: LEFT, page: {} })
  await site.page.loadUrl(URL)
  const titles: string[] = []
  site.page.onTitleChanged(title => titles.push(title))
  await site.page.run(`(async () => {
    for (let change = 1; change <= 1000; change++) document.title = await change
  })()`)
  await waitUntil('the last title is reported', () => site.page.title() === '1000')
  expect(titles.length).toBeLessThan(10)
  stage.destroy()
})

test('clicks outside the shape of a view reach the page below', async () => {
  const stage = await openStage()
  const view = await openView(stage, LEFT, '#000080')
  await shell.run(stage.page, `globalThis.clicks = 0; addEventListener('click', () => clicks++); 0`)
  view.setCornerRadius(12)
  await waitUntil('the corner is round', isColor(101, 101, '#008000'))
  await screen.click(101, 101)
  view.setShape([{ x: 0, y: 0, width: 400, height: 40 }])
  // When its size changes, the view keeps the shape to which it was cut.
  view.setBounds({ ...LEFT, height: 320 })
  await waitUntil('the view is cut', isColor(300, 300, '#008000'))
  await screen.click(300, 300)
  await waitUntil('both clicks have arrived', async () => (await shell.run(stage.page, 'clicks')) === 2)
  stage.destroy()
})

test('a click outside the shape of an overlay focuses the window below', async () => {
  const editor = await screen.openEditor()
  await screen.run('xdotool', 'windowmove', String(editor.windowId), '600', '300')
  const other = await screen.openEditor()
  await screen.run('xdotool', 'windowmove', String(other.windowId), '0', '0')
  const overlay = await shell.open({ ...RIGHT, height: 600, frame: false, alwaysOnTop: true, show: true })
  await waitUntil('the overlay is seen', isColor(800, 600, '#008000'))
  overlay.setShape([{ x: 0, y: 0, width: 400, height: 40 }])
  await waitUntil('the editor is seen', async () => !(await isColor(800, 600, '#008000')()))
  expect(await other.hasFocus()).toBe(true)
  await screen.click(800, 600)
  await waitUntil('the editor has the focus', () => editor.hasFocus())
  overlay.destroy()
})

test('closing a window by a key in one of its views gives the focus to the window below', async () => {
  const editor = await screen.openEditor()
  const stage = await openStage()
  const view = await openView(stage, LEFT, '#000080')
  await screen.click(120, 110)
  await waitUntil('the view has the focus', () => shell.run(view.page, 'document.hasFocus()'))
  await screen.press('alt+F4')
  await waitUntil('the window is closed', () => stage.isDestroyed())
  await waitUntil('the editor has the focus', () => editor.hasFocus())
})

test('when the page of a view crashes, only that view turns to its background colour until it is loaded again', async () => {
  const stage = await openStage()
  const left = await openView(stage, LEFT, '#000080')
  const right = await openView(stage, RIGHT, '#800000')
  left.setBackgroundColor('#1C1E24')
  const gone = new Promise(resolve => left.page.onGone(resolve))
  await left.page.loadUrl('chrome://crash').catch(() => {})
  await gone
  await waitUntil('only the colour is seen', isColor(300, 300, '#1C1E24'))
  expect(await shell.run(right.page, `'unharmed'`)).toBe('unharmed')
  await left.page.loadUrl(URL)
  await paint(left, '#808000')

  await screen.press('alt+F4')
  await waitUntil('the window is closed', () => stage.isDestroyed())
  expect([left, right].map(({ page }) => page.isDestroyed())).toEqual([true, true])
  await waitUntil('nothing is left of it', async () => (await screen.visibleWindows()).every(isNoPage))
})

const isNoPage = ({ title }: { title: string }) => title !== 'Test page'
