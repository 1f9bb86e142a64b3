import { afterAll, beforeAll, expect, test } from 'vitest'
import { PASSWORD, startTestBackend, TestUser } from '../platform/backend/testing/test-user'
import { RunningApplication } from './support/application'
import { VirtualDesktop } from './support/virtual-desktop'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let desktop: VirtualDesktop
beforeAll(async () => {
  backend = await startTestBackend()
  desktop = await VirtualDesktop.start()
})
afterAll(async () => {
  await desktop.stop()
  await backend.close()
})

const start = () =>
  RunningApplication.start(desktop, { environment: { NUV_BACKEND_PORT: String(backend.port) } })

test('a language chosen in the last moment before the quit speaks at the next start', async () => {
  const first = await start()
  const page = await first.page()
  await page.locator('::-p-text(Welcome to Nuvra)').wait()
  await page.focus('[aria-label="Change language"]')
  for (const key of ['Enter', 'ArrowUp', 'Enter'] as const) await page.keyboard.press(key)
  await first.quit()

  const second = await start()
  await (await second.page()).locator('::-p-text(欢迎使用 Nuvra)').wait()
  await second.quit()
})

test('whoever signs in is told the key; all windows follow the theme, and the HUD loads its own page only', async () => {
  const email = 'grace@example.com'
  await TestUser.register(backend, email, 'phone')
  const application = await start()
  const page = await application.page()
  await page.evaluate(credentials => nuv.authLogin(credentials), { email, password: PASSWORD })
  await page.locator('kbd::-p-text(Space)').wait()

  const hud = await application.page('hud')
  await page.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    await nuv.saveSettings({ ...settings, theme: 'dark' }, settings)
  })
  for (const window of [page, hud]) {
    await window.waitForFunction(() => document.documentElement.dataset.theme === 'dark')
  }
  const loaded = await hud.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(loaded.filter(name => /MainApp|AuthView/.test(name))).toEqual([])
  expect(loaded.some(name => name.includes('HudWindowRoot'))).toBe(true)
  await application.quit()
})
