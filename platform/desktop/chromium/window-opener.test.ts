import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Browser } from './browser'
import { ChromiumTheme } from './theme'
import { WindowOpener } from './window-opener'

let folder: string
let browser: Browser
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'window-opener-'))
  browser = Browser.launch({ name: 'Test', profileFolder: folder, display: null, scale: 1 })
})
afterAll(async () => {
  await browser.close()
  await rm(folder, { recursive: true })
})

test('after a crash of the hidden page, windows still open and the theme of the desktop is followed', async () => {
  const opener = await WindowOpener.start(browser, null)
  const prefer = (value: string) => {
    const features = [{ name: 'prefers-color-scheme', value }]
    opener.origin.post('Emulation.setEmulatedMedia', { features })
  }
  const theme = new ChromiumTheme()
  prefer('dark')
  await theme.start(opener.origin)
  expect(theme.isDark()).toBe(true)
  const open = () => opener.open({ x: 0, y: 0, width: 400, height: 300 }, 'common')

  for (const value of ['light', 'dark']) {
    opener.origin.post('Page.crash')
    // The first window is requested before the application has noticed the crash, the second one after it.
    expect((await open()).targetId).not.toBe((await open()).targetId)
    prefer(value)
    await expect.poll(() => theme.isDark()).toBe(value === 'dark')
  }
})
