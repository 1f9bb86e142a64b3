// Tests the agent's screens of the main window with the whole application. No menu entry leads to them yet,
// so the test renders them itself.
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DictatingUser } from './support/dictating-user'
import { startModelServer } from './support/model-server'
import { bundle } from './support/source-page'

const RIGHT_KEY = 'sk-right-0123456789'
let user: DictatingUser
let ownModel: Awaited<ReturnType<typeof startModelServer>>
beforeAll(async () => {
  ownModel = await startModelServer({ key: RIGHT_KEY })
  user = await DictatingUser.start()
  await user.page.evaluate(await bundle(path.join(import.meta.dirname, 'pages/agent-screens.tsx')))
})
afterAll(async () => {
  await user.leave()
  await ownModel.close()
})

const show = (screen: 'Settings' | 'Home') => user.page.evaluate(`loadedModule.show${screen}()`)
const press = (name: string) => user.page.locator(`::-p-aria([name="${name}"])`).click()
const read = (selector: string) =>
  user.page.$$eval(selector, found => found.map(({ textContent }) => textContent))
const seen = (selector: string) => expect.poll(() => read(selector))

/** Replaces the text of a field. */
async function write(field: string, text: string) {
  await user.page.locator(`::-p-aria([name="${field}"])`).click({ count: 3 })
  await user.page.keyboard.type(text)
}

async function startNew() {
  await user.page.keyboard.down('Control')
  await user.page.keyboard.press('e')
  await user.page.keyboard.up('Control')
  await seen('.persona-hero').toHaveLength(1)
}

test('a dictated message starts a conversation, and a new one can start while another is still being answered', async () => {
  const composer = () => user.page.$eval('.home textarea', field => (field as HTMLTextAreaElement).value)
  await user.backend.set({ agentReplies: [{ text: 'Good morning.' }, { text: 'Once', hangs: true }] })
  await show('Home')
  await press('Voice input')
  await user.speak('hello')
  await press('Voice input')
  await expect.poll(composer).toBe('Hello.')
  await user.page.locator('.home textarea').click()
  await user.page.keyboard.press('Enter')
  await seen('.agent-chat__thread').toEqual([expect.stringContaining('Good morning.')])
  await seen('.agent-history__title').toHaveLength(1)

  await startNew()
  const { conversationId } = await user.page.evaluate(() => nuv.agentCreateConversation())
  const elsewhere = () => user.page.evaluate(id => nuv.agentLoadConversation(id), conversationId)
  await user.page.evaluate(async id => {
    const begun = new Promise(resolve => nuv.onAgentStreamDelta(resolve))
    nuv.agentSendMessage({ conversationId: id, text: 'A story' }).catch(() => {})
    await begun
  }, conversationId)
  expect(await read('.persona-hero')).toHaveLength(1)

  await user.backend.set({ agentReplies: [{ text: 'Good night.' }] })
  await user.page.locator('.home textarea').click()
  await user.page.keyboard.type('Bye')
  await user.page.keyboard.press('Enter')
  await seen('.agent-chat__thread').toEqual([expect.stringMatching(/^Bye.*Good night\./)])
  expect(await elsewhere()).toMatchObject({ activeRun: true, items: [{ content: 'A story' }, {}] })
})

test('the dictation key ends a dictation that was started by a click in the composer', async () => {
  await startNew()
  await press('Voice input')
  await user.speak('buy bread')
  await user.finish()
  await expect
    .poll(() => user.page.$eval('.home textarea', field => (field as HTMLTextAreaElement).value))
    .toBe('Buy bread.')
})

test('a message that can’t be sent stays in the composer, and an error is shown', async () => {
  await startNew()
  await user.backend.fail({ path: '/v1/agent/conversations', status: 503 })
  await user.page.locator('.home textarea').click()
  await user.page.keyboard.type('Remember the milk')
  await user.page.keyboard.press('Enter')
  await seen('.toast strong').toEqual(['The message couldn’t be sent. Try again.'])
  await expect
    .poll(() => user.page.$$eval('.home__start textarea', fields => fields.map(field => field.value)))
    .toEqual(['Remember the milk'])
  await user.backend.reset()
})

test('testing the connection also saves the settings of the user’s own model, which has a memory of its own', async () => {
  await show('Settings')
  await write('Memory file', 'Likes tea')
  await seen('.agent-personalize-sync').toEqual(['Saved'])
  await press('Your own key Any OpenAI-compatible API.')
  await write('Base URL', `${ownModel.url}/chat/completions`)
  await write('Model name', 'large')
  await write('API Key', 'sk-wrong-0123456789')
  await press('Test connection')
  await seen('.probe-status p').toEqual([
    'The API key is invalid or has expired. (HTTP 401)',
    'Incorrect API key: Bearer [redacted]',
  ])

  await write('API Key', RIGHT_KEY)
  await press('Test connection')
  await seen('.probe-status p').toEqual([
    expect.stringMatching(/^Connected · \d+ ms$/),
    expect.stringContaining('The model called no tool'),
  ])
  const config = await user.page.evaluate(() => nuv.agentModelConfigGet())
  expect(config.byok).toMatchObject({ baseUrl: ownModel.url, model: 'large' })
  const fields = await user.page.$$eval('.setting-input--wide', found =>
    found.map(field => (field as HTMLInputElement).value || (field as HTMLInputElement).placeholder),
  )
  expect(fields).toEqual([config.byok.baseUrl, `Saved: ${config.byok.key.masked}`, 'large'])

  const memories = () =>
    user.page.evaluate(async () => [
      (await nuv.agentGetMemory('nuv')).memory,
      (await nuv.agentGetMemory('byok')).memory,
    ])
  expect(await memories()).toEqual(['Likes tea', ''])
  await write('Memory file', 'Lives in Rome')
  await expect.poll(memories).toEqual(['Likes tea', 'Lives in Rome'])
  await press('Nuvra Cloud Ready to use, nothing to set up.')
  await seen('.setting-textarea').toContain('Likes tea')
})
