import { afterAll, beforeAll, expect, test } from 'vitest'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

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

test('the sources of a search are chosen and sorted by mouse and by keys, for each way to open it', async () => {
  await click('Settings')
  await user.page.locator('#settings-tab-dealer').click()
  await user.page.locator('[data-card=google]').wait()
  await clickIn('sogou', 'Remove source')
  await clickIn('zhihu', 'Add to parallel search')
  await expect.poll(searched).toBe('google baidu zhihu')

  await click('Nuvra window', 'radio')
  await expect.poll(searched).toBe('google chatgpt perplexity gemini grok')
  expect(await user.page.$eval('[data-card=kimi] button', button => button.disabled)).toBe(true)

  const { page } = user
  const handle = async (source: string) => (await page.$(`[data-card=${source}] .source-card__handle`))!
  await (await handle('grok')).focus()
  for (const key of ['Space', 'ArrowLeft', 'Space'] as const) {
    await page.keyboard.press(key)
    await page.evaluate(() => new Promise(drawn => setTimeout(drawn, 300)))
  }
  await expect.poll(searched).toBe('google chatgpt perplexity grok gemini')

  const [from, to] = await Promise.all(
    ['google', 'perplexity'].map(async id => (await handle(id)).clickablePoint()),
  )
  await page.mouse.move(from!.x, from!.y)
  await page.mouse.down()
  await page.mouse.move(to!.x, to!.y, { steps: 8 })
  // The others make room.
  await page.locator('[data-card=perplexity][style*=translate3d]').wait()
  await page.mouse.up()
  await expect.poll(searched).toBe('chatgpt perplexity google grok gemini')
})
