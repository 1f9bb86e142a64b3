import { once } from 'node:events'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchApplication, RunningApplication } from './support/application'
import { VirtualDesktop } from './support/virtual-desktop'
import { waitUntil } from './support/wait-until'

let desktop: VirtualDesktop
beforeAll(async () => {
  desktop = await VirtualDesktop.start()
})
afterAll(() => desktop.stop())

test('the main window comes up, and what a page saved is there after a quit and a new start', async () => {
  const first = await RunningApplication.start(desktop)
  await waitUntil('the main window is on the screen', async () =>
    (await desktop.visibleWindows()).some(({ title }) => title === 'Nuvra'),
  )
  const page = await first.page()
  await page.waitForFunction(() => document.body.textContent.includes('Welcome'))
  const before = await page.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    await nuv.saveSettings({ ...settings, theme: 'dark', storageLimitMB: 77 }, settings)
    return settings
  })
  await first.quit()

  const second = await RunningApplication.start(desktop)
  const { settings } = await (await second.page()).evaluate(() => nuv.getSnapshot())
  expect(settings).toEqual({ ...before, theme: 'dark', storageLimitMB: 77 })
  await second.quit()
})

test('the main window comes up also when the browser was quicker than a busy application', async () => {
  const { process: application } = launchApplication(desktop)
  await waitUntil('it starts the browser', () => desktop.run('pgrep', '-P', String(application.pid)))
  application.kill('SIGSTOP')
  const titles = async () => (await desktop.visibleWindows()).map(({ title }) => title)
  await waitUntil('the browser shows a window', async () => (await titles()).length > 0)
  application.kill('SIGCONT')
  await waitUntil('only the main window is left', async () => (await titles()).join() === 'Nuvra')
  const exited = once(application, 'exit')
  application.kill('SIGTERM')
  expect(await exited).toEqual([0, null])
})

test('a page can save its drafts before the application quits', async () => {
  const first = await RunningApplication.start(desktop)
  await (await first.page()).evaluate(() => {
    nuv.onSaveDrafts(async () => {
      const { settings } = await nuv.getSnapshot()
      await nuv.saveSettings({ ...settings, attachmentMaxMB: 7 }, settings)
      nuv.notifyDraftsSaved()
    })
  })
  await first.quit()

  const second = await RunningApplication.start(desktop)
  const { settings } = await (await second.page()).evaluate(() => nuv.getSnapshot())
  expect(settings.attachmentMaxMB).toBe(7)
  await second.quit()
})

test('a second start brings the window of the first to the front and ends', async () => {
  const first = await RunningApplication.start(desktop)
  const editor = await desktop.openEditor()
  expect(await editor.hasFocus()).toBe(true)
  const [code] = await once(launchApplication(desktop).process, 'exit')
  expect(code).toBe(0)
  await waitUntil('the main window has the focus', async () =>
    (await desktop.focusedWindow()).title.includes('Nuvra'),
  )
  await first.quit()
})
