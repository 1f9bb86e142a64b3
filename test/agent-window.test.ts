import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  process.env.NODE_OPTIONS = `--import ${new URL('support/agent-dictation.mjs', import.meta.url)}`
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

/** Gives the page of the window that shows it. */
async function tellAgent(words: string): Promise<Page> {
  process.kill(user.application.pid, 'SIGUSR2')
  await user.speak(words)
  await user.finish()
  return user.application.page('agent-window')
}

const seen = (page: Page, words: string) =>
  waitUntil(`"${words}" is seen`, () =>
    page.evaluate(text => document.body?.textContent.includes(text), words).catch(() => false),
  )
const press = (page: Page, name: string) => page.locator(`button[aria-label="${name}"]`).click()
const placeOf = (page: Page) => page.evaluate(() => [screenX, screenY, innerHeight])

test('the window keeps its place and its height, and a question opens it', async () => {
  const options = ['Monday', 'Friday'].map(value => ({ label: value, value }))
  await user.backend.set({
    agentReplies: [
      { text: 'Hello to you.' },
      { toolCalls: [{ name: 'ask_user', arguments: { question: 'Which day?', options } }] },
      { text: 'See you then.' },
      { text: 'Welcome back.' },
    ],
  })
  const page = await tellAgent('hello there')
  await seen(page, 'Hello to you.')
  expect(await user.editor.hasFocus()).toBe(true)
  const [x, y, height] = await placeOf(page)
  await press(page, 'Unpin')
  await press(page, 'Collapse')
  await waitUntil('it is folded', async () => (await placeOf(page))[2] === 40)

  await tellAgent('when do we meet')
  await seen(page, 'Which day?')
  await waitUntil('it is in front', () => page.evaluate(() => document.hasFocus()))
  await expect.poll(() => placeOf(page)).toEqual([x, y, height])
  await page.locator('::-p-text(Friday)').click()
  await seen(page, 'See you then.')

  await press(page, 'Close')
  await waitUntil('it is closed', () => page.isClosed())
  const next = await tellAgent('hello again')
  await seen(next, 'Welcome back.')
  await expect.poll(() => placeOf(next)).toEqual([x, y, height])
  await next.locator('button[aria-label="Pin"]').wait()
  await press(next, 'Close')
  await waitUntil('it is closed', () => next.isClosed())
})

test('a first turn that failed before the window was there is told once, and can be tried again', async () => {
  let isBusy = true
  const model = createServer(async (request, response) => {
    await text(request)
    const choice = { delta: { content: 'Once upon a time' }, finish_reason: 'stop' }
    response.writeHead(isBusy ? 429 : 200, { 'content-type': 'text/event-stream' })
    response.end(isBusy ? '' : `data: ${JSON.stringify({ choices: [choice] })}\n\ndata: [DONE]\n\n`)
  })
  model.listen(0, '127.0.0.1')
  await once(model, 'listening')
  await user.page.evaluate(
    async baseUrl => {
      await nuv.agentModelConfigUpdate({ source: 'byok', baseUrl, model: 'large' })
      await nuv.agentModelConfigSetSecret({ slot: 'model', key: 'sk-0123456789' })
    },
    `http://127.0.0.1:${(model.address() as AddressInfo).port}/v1`,
  )

  const page = await tellAgent('tell me a story')
  await seen(page, 'Your API service is limiting requests.')
  isBusy = false
  // The notice goes by itself after a moment.
  const notices = await waitUntil('it can be tried again', () =>
    page.evaluate(() => {
      const buttons = document.querySelectorAll<HTMLElement>('.toast .btn')
      buttons[0]?.click()
      return buttons.length
    }),
  )
  expect(notices).toBe(1)
  await seen(page, 'Once upon a time')
  model.close()
})
