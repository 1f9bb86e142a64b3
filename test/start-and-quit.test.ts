import { once } from 'node:events'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchApplication, RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'

let desktop: VirtualDesktop
let application: RunningApplication
beforeAll(async () => {
  desktop = await VirtualDesktop.start()
})
afterAll(() => desktop.stop())

async function quitAndStartAgain(): Promise<void> {
  await application.quit()
  application = await RunningApplication.start(desktop)
}

const readSettings = async () =>
  (await application.page()).evaluate(async () => (await nuv.getSnapshot()).settings)

test('the main window opens even when Chromium was ready before the busy application', async () => {
  const { process } = launchApplication(desktop)
  const findBrowser = () => desktop.run('pgrep', '-P', String(process.pid), '-f', 'remote-debugging-pipe')
  await waitUntil('the application starts the browser', findBrowser)
  process.kill('SIGSTOP')
  const titles = async () => (await desktop.visibleWindows()).map(({ title }) => title)
  await waitUntil('the browser shows a window', async () => (await titles()).length > 0)
  process.kill('SIGCONT')
  await waitUntil('only the main window is left', async () => (await titles()).join() === 'Nuvra')
  const exited = once(process, 'exit')
  process.kill('SIGTERM')
  expect(await exited).toEqual([0, null])
})

test('the main window opens, and settings that were changed just before a quit are kept', async () => {
  application = await RunningApplication.start(desktop)
  await waitUntil('the main window is on the screen', async () =>
    (await desktop.visibleWindows()).some(({ title }) => title === 'Nuvra'),
  )
  const page = await application.page()
  await page.locator('::-p-text(Welcome to Nuvra)').wait()
  const before = await readSettings()
  await page.evaluate(settings => nuv.saveSettings({ ...settings, storageLimitMB: 77 }, settings), before)
  await page.focus('[aria-label="Change language"]')
  for (const key of ['Enter', 'ArrowUp', 'Enter'] as const) await page.keyboard.press(key)
  await quitAndStartAgain()
  await (await application.page()).locator('::-p-text(欢迎使用 Nuvra)').wait()
  expect(await readSettings()).toEqual({ ...before, storageLimitMB: 77, uiLanguage: 'zh' })
})

test('a page can save its drafts before the application quits', async () => {
  await (await application.page()).evaluate(() => {
    nuv.onSaveDrafts(async () => {
      const { settings } = await nuv.getSnapshot()
      await nuv.saveSettings({ ...settings, attachmentMaxMB: 7 }, settings)
      nuv.notifyDraftsSaved()
    })
  })
  await quitAndStartAgain()
  expect((await readSettings()).attachmentMaxMB).toBe(7)
})

test('before unsaved text is lost, the user is asked, however the application is ended', async () => {
  await (await application.page()).evaluate(() => nuv.onSaveDrafts(() => nuv.notifyDraftsSaved(false)))
  const isAsked = async () => (await desktop.focusedWindow()).title.endsWith(' Nuvra')
  const isInWindow = async () => (await desktop.focusedWindow()).title === 'Nuvra'
  for (const ask of [() => desktop.press('alt+F4'), () => process.kill(application.pid, 'SIGTERM')]) {
    await waitUntil('the main window has the focus', isInWindow)
    await ask()
    await waitUntil('the user is asked', isAsked)
    await desktop.press('Escape')
  }
  await waitUntil('the main window has the focus', isInWindow)
  const ended = application.quit()
  await waitUntil('the user is asked', isAsked)
  await desktop.press('Tab', 'Return')
  await ended
  application = await RunningApplication.start(desktop)
})

test('a second start focuses the window of the first one and exits, and Ctrl+Q ends the first one', async () => {
  const editor = await desktop.openEditor()
  expect(await editor.hasFocus()).toBe(true)
  const [code] = await once(launchApplication(desktop).process, 'exit')
  expect(code).toBe(0)
  await waitUntil('the main window has the focus', async () =>
    (await desktop.focusedWindow()).title.includes('Nuvra'),
  )
  const exited = application.exited()
  await desktop.press('ctrl+q')
  await exited
})
