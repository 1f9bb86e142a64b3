import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { DictatingUser } from './support/dictating-user'

const SEARCH_KEY = 'Right'

let user: DictatingUser
let tabs: string
beforeAll(async () => {
  user = await DictatingUser.start()
  tabs = await installBrowser(user.desktop)
})
afterAll(() => user.leave())
beforeEach(() => writeFile(tabs, ''))

/**
 * Installs a script as the user's default browser. Returns the file in which the script lists the addresses
 * from its last start.
 */
async function installBrowser({ environment, folder }: VirtualDesktop): Promise<string> {
  const { XDG_DATA_HOME, XDG_CONFIG_HOME } = environment
  const browser = path.join(folder, 'browser')
  await writeFile(browser, `#!/bin/sh\nprintf '%s\\n' "$@" > '${browser}.tabs'\n`, { mode: 0o755 })
  const applications = path.join(XDG_DATA_HOME!, 'applications')
  await mkdir(applications, { recursive: true })
  await writeFile(path.join(applications, 'browser.desktop'), `[Desktop Entry]\nExec=${browser} %U\n`)
  await mkdir(XDG_CONFIG_HOME!, { recursive: true })
  const defaults = '[Default Applications]\nx-scheme-handler/https=browser.desktop\n'
  await writeFile(path.join(XDG_CONFIG_HOME!, 'mimeapps.list'), defaults)
  return `${browser}.tabs`
}

const opened = async () => (await readFile(tabs, 'utf8')).trim().split('\n')
const notice = async () => (await user.snapshot()).hudNotice?.message

async function search(question: string): Promise<void> {
  await user.editor.focus()
  await user.beginToSpeak(question)
  await user.finish(SEARCH_KEY)
}

const click = (name: string, role = 'button') =>
  user.page.locator(`::-p-aria([name="${name}"][role="${role}"])`).click()
const clickIn = (source: string, control: string) =>
  user.page.locator(`[data-card=${source}] [aria-label="${control}"]`).click()
const searched = async () => {
  const { settings } = await user.snapshot()
  const sources =
    settings.dealerOpenMode === 'browser' ? settings.dealerBrowserSources : settings.dealerSources
  return sources.flatMap(({ id, enabled }) => (enabled ? [id] : [])).join(' ')
}

test('a spoken question opens three search engines in the user’s own browser, and is saved nowhere', async () => {
  await search('please search for the weather in Paris')
  await expect.poll(notice).toBe('Opened 3 sources in your browser')
  await expect
    .poll(opened)
    .toEqual([
      'https://www.google.com/search?q=the%20weather%20in%20Paris',
      'https://www.baidu.com/s?wd=the%20weather%20in%20Paris',
      'https://www.sogou.com/web?query=the%20weather%20in%20Paris',
    ])
  expect((await user.snapshot()).history).toEqual([])
  expect(await user.editor.text()).toBe('')
  const recordings = path.join(user.application.userData, 'recordings')
  await expect.poll(() => readdir(recordings)).toEqual([])
})

test('a slow back end doesn’t delay the search', async () => {
  await user.backend.fail({ path: '/v1/dealer', delayMs: 90_000 })
  await search('why is the sky blue')
  await expect.poll(notice).toBe('Searching…')
  await expect.poll(opened).toHaveLength(3)
  expect((await opened())[0]).toContain('Why%20is%20the%20sky%20blue')
})

test('sources can be chosen and sorted by mouse or keyboard, separately for each way of opening a search', async () => {
  await click('Settings')
  await user.page.locator('#settings-tab-dealer').click()
  await user.page.locator('[data-card=google]').wait()
  await user.page.focus('[data-card=google] [aria-label="Remove source"]')
  // The first key press removes Google, and the focus moves with it. The second one adds it at the end.
  for (const key of ['Enter', 'Enter'] as const) await user.page.keyboard.press(key)
  await expect.poll(searched).toBe('baidu sogou google')
  await clickIn('sogou', 'Remove source')
  await clickIn('zhihu', 'Add to parallel search')
  await expect.poll(searched).toBe('baidu google zhihu')

  await click('Nuvra window', 'radio')
  await expect.poll(searched).toBe('google chatgpt perplexity gemini grok')
  expect(await user.page.$eval('[data-card=kimi] button', button => button.disabled)).toBe(true)

  const { page } = user
  const handle = async (source: string) => (await page.$(`[data-card=${source}] .source-card__handle`))!
  await (await handle('grok')).focus()
  for (const key of ['Space', 'ArrowLeft', 'Space'] as const) await page.keyboard.press(key)
  await expect.poll(searched).toBe('google chatgpt perplexity grok gemini')

  const [from, to] = await Promise.all(
    ['google', 'perplexity'].map(async id => (await handle(id)).clickablePoint()),
  )
  await page.mouse.move(from!.x, from!.y)
  await page.mouse.down()
  await page.mouse.move(to!.x, to!.y, { steps: 8 })
  // Waits until the other sources have made room for the one that is dragged.
  await page.locator('[data-card=perplexity][style*=translate3d]').wait()
  await page.mouse.up()
  await expect.poll(searched).toBe('chatgpt perplexity google grok gemini')

  await click('Default browser', 'radio')
  await expect.poll(searched).toBe('baidu google zhihu')
  await search('why is the sky blue')
  await expect.poll(opened).toHaveLength(3)
  expect((await opened()).map(address => new URL(address).host)).toEqual([
    ...['www.baidu.com', 'www.google.com', 'www.zhihu.com'],
  ])
})
