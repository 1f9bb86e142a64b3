// Tests the page of a conversation with its real state. The test answers the page's requests.
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { SourcePage } from '../../../../test/support/source-page'

const createdAt = '2026-12-31T12:00:00.000Z'
/**
 * The page's requests in order, from the whole run: the list is never emptied. Tests therefore
 * look at the last entry or at what was added since a noted count, and a fixed count includes the
 * requests of earlier tests.
 */
const calls: [channel: string, ...args: unknown[]][] = []
const callsOf = (channel: string) => calls.filter(([called]) => called === channel).map(([, sent]) => sent)
/**
 * Settles the latest request to send a message. It does nothing until the page has sent one.
 */
let endTurn = (_answer: { failure?: string }) => {}

/**
 * One page serves the whole file, so a test begins with the conversation that the previous one
 * left. The order of the tests matters.
 */
let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/agent-chat.tsx'))
  await page.expose('askMain', (channel: string, ...args: unknown[]) => {
    calls.push([channel, ...args])
    if (channel === 'nuv:agent-model:get') return { value: { source: 'cloud' } }
    if (channel !== 'nuv:agent:send-message') return { value: [] }
    // The request stays open, like a turn that is still running, until a test calls `endTurn`. A
    // `failure` given there is added beside the value.
    return new Promise(settle => {
      endTurn = answer => settle({ value: { conversationId: 'c', finalText: '', status: 'done' }, ...answer })
    })
  })
  await page.call('show')
  await vi.waitFor(() => expect(callsOf('nuv:agent:replay-active-state')).toHaveLength(1))
})
// `page` is still undefined if opening it has failed.
afterAll(() => page?.close())

/**
 * The payload comes last, so it can replace the conversation's id, as the test of a long
 * conversation does.
 */
const tell = (event: string, payload: object) =>
  page.call('tell', `nuv:agent:${event}`, { conversationId: 'c', ...payload })
/**
 * Sends the whole list of items, not just the new ones. The turn counts as running unless
 * `activeRun` is false.
 */
const record = (items: object[], activeRun = true) =>
  tell('conversation-changed', {
    record: { conversationId: 'c', title: '', items, activeRun, updatedAt: createdAt },
  })
const delta = (itemId: string, text: string) => tell('stream-delta', { itemId, delta: text })
/**
 * The content is also the id, so two messages of the user in one record need different texts.
 */
const user = (content: string) => ({ id: content, createdAt, role: 'user', content })
const text = (id: string, content: string, more = {}) => ({
  id,
  createdAt,
  role: 'assistant',
  content,
  ...more,
})
/**
 * The id is fixed: a second record with another status updates the same step, and a record can
 * hold only one such step.
 */
const tool = (status: string, more = {}) => ({
  id: 't',
  createdAt,
  role: 'tool',
  toolName: 'web_search',
  command: '{"query":"weather"}',
  summary: '',
  status,
  ...more,
})
const press = (name: string) => page.call('press', name)
const read = (selector: string) => page.call('read', selector)
/**
 * Repeats the reading until it matches, because the page renders some time after an event. A plain
 * `read` is enough once the page is known to have caught up.
 */
const seen = (selector: string) => expect.poll(() => read(selector))

const ANSWER = '.agent-answer .agent-markdown'
const LIVE = '.agent-turn > .agent-trace'

test('an answer grows as it arrives, and the steps before it are collapsed in the end', async () => {
  await expect.poll(() => page.hear()).toBe('textbox What do you need?')
  await page.type('Weather?')
  await page.press('Enter')
  await expect
    .poll(() => callsOf('nuv:agent:send-message'))
    .toEqual([{ text: 'Weather?', mode: 'auto', persona: 'bear' }])
  const question = user('Weather?')
  // The content must be empty for the pieces below to appear: the view prefers an item's content
  // to the text that has arrived for it.
  await record([question, text('a', '', { streaming: true })])
  await seen('.agent-turn__thinking').toEqual(['Thinking…'])
  await delta('a', 'Let me ')
  await delta('a', 'look.')
  await seen(ANSWER).toEqual(['Let me look.'])
  expect(await read('.agent-answer__actions')).toEqual([])
  expect(await read('.agent-chat [role=status]')).toEqual([''])

  // The same item "a" is now marked as a text between steps, so it moves from the answer to the
  // trace.
  const narration = text('a', 'Let me look.', { presentation: 'intermediate' })
  await record([question, narration, tool('running')])
  await seen(LIVE).toEqual(['Let me look.Searching the web for weather'])
  expect(await read(`${LIVE} [aria-current]`)).toEqual(['Let me look.'])

  // The view counts a turn as running while its request is open or its record is active. Both must
  // end before the steps are collapsed.
  await record([question, narration, tool('success'), text('b', 'It is **sunny**.')], false)
  endTurn({})
  await seen(ANSWER).toEqual(['It is sunny.'])
  // Screen readers get the content as it was written, with its Markdown, and only after the turn.
  await seen('.agent-chat [role=status]').toEqual(['It is **sunny**.'])
  expect(await read(LIVE)).toEqual([])
  expect(await read('.agent-process__head')).toEqual(['Tools: 1 · Steps: 1'])
  expect(await read('.agent-answer__actions')).toHaveLength(1)
})

// The last text is marked "intermediate" like the narration in the test above, but no tool follows
// it. It remains the answer and isn't counted as a step, hence "Steps: 0".
test('when a turn is stopped, the part of the answer that has arrived stays in its place', async () => {
  const begun = [user('Why?'), tool('success')]
  await record([...begun, text('w', 'Because', { streaming: true })])
  await seen(ANSWER).toEqual(['Because'])
  await record([...begun, text('w', 'Because', { presentation: 'intermediate' })], false)
  await seen('.agent-process__head').toEqual(['Tools: 1 · Steps: 0'])
  expect(await read(ANSWER)).toEqual(['Because'])
})

const question = {
  id: 'q',
  createdAt,
  updatedAt: createdAt,
  role: 'interaction',
  interactionId: 'i',
  sessionId: 's',
  kind: 'ask_user',
  question: 'Which?',
}

const options = [...'123456789'].map(id => ({ id, label: `No ${id}`, value: `value ${id}` }))

test('typing on while a question takes the focus doesn’t answer the question', async () => {
  // Started before the question exists and awaited only after the record has brought it, so that
  // the typing is under way when the field appears.
  const sent = page.call('writeOnInto', '.agent-question input', 'Enter')
  await record([user('Go'), { ...question, status: 'pending', allowCustomInput: true }])
  expect(await sent).toBe(false)
  await record([user('Go'), { ...question, status: 'cancelled', allowCustomInput: true }])

  // The window gets the focus a while after the question. A key typed right then must not answer it.
  await record([user('Go'), { ...question, id: 'late', status: 'pending', options }])
  await seen('.agent-question kbd').toHaveLength(10)
  // Longer than the 700 ms for which a new card's buttons are disabled, so that delay isn't what
  // keeps "b" from answering.
  await setTimeout(1_100)
  await page.call('comeToFront')
  await page.press('b')
  expect(callsOf('nuv:agent:answer-interaction')).toEqual([])
  await record([user('Go'), { ...question, id: 'late', status: 'cancelled', options }])
})

test('screen readers announce a question, and a letter key answers it', async () => {
  await record([user('Go'), { ...question, status: 'pending', options, command: 'ls\nrm a' }])
  await expect.poll(() => page.hear()).toBe('region Which?')
  await seen('.agent-question pre').toEqual(['ls\nrm a'])
  await setTimeout(1_100)
  // C is the key at index 2, which is the option with the id "3". J, at index 9, equals the number
  // of options and so dismisses the question.
  await page.press('c')
  await expect
    .poll(() => callsOf('nuv:agent:answer-interaction').at(-1))
    .toMatchObject({ answer: { optionId: '3' } })
  await page.press('j')
  await expect.poll(() => callsOf('nuv:agent:dismiss-interaction')).toHaveLength(1)
  await record([user('Go'), { ...question, status: 'dismissed', options }])
})

test('a click answers a question, but not right after the question has appeared', async () => {
  const asking = { agentName: '子 Agent 2', agentDepth: 1 }
  // Answers sent by earlier tests are in the list too, so only later ones are compared.
  const answered = callsOf('nuv:agent:answer-interaction').length
  // The name joins the key "A." and the label "No 1". The click is set up before the question is
  // sent, to hit the button while it is still disabled.
  const pressed = page.call('pressWhenItAppears', 'A.No 1')
  await record([user('Go'), { ...question, ...asking, status: 'pending', options, allowCustomInput: true }])
  await seen('.agent-question p').toEqual(['Sub-agent 2 needs your answer.'])
  await seen('.agent-question kbd').toEqual(['A.', 'B.', 'C.', 'D.', 'E.', 'F.', 'G.', 'H.', 'I.', 'J.'])
  await pressed
  // Once no option is disabled any more, the early click would have had its effect. Only then does
  // the unchanged count prove something.
  await seen('.agent-question__option:disabled').toEqual([])
  expect(callsOf('nuv:agent:answer-interaction')).toHaveLength(answered)
  await press('B.No 2')
  await expect
    .poll(() => callsOf('nuv:agent:answer-interaction').slice(answered))
    .toEqual([
      {
        conversationId: 'c',
        interactionId: 'i',
        answer: { type: 'option', optionId: '2', value: 'value 2' },
      },
    ])
  await record([user('Go'), { ...question, status: 'pending', allowCustomInput: true }])
  // Without options, the button to cancel has index 0 and gets the first key.
  await expect.poll(() => read('.agent-question kbd')).toEqual(['A.'])
  await page.click('.agent-question input')
  await page.type('  none of them ')
  await page.press('Enter')
  await expect
    .poll(() => callsOf('nuv:agent:answer-interaction').at(-1))
    .toMatchObject({
      answer: { type: 'custom', value: 'none of them' },
    })
  // No question is pending now, so the card goes and the text field takes the focus again.
  await record([user('Go'), { ...question, status: 'answered', allowCustomInput: true }], false)
  await seen('.agent-question').toEqual([])
  expect(await page.hear()).toBe('textbox Go on…')
})

test('a message without an answer can be sent again; one with an answer can’t', async () => {
  const failure = { code: 'rate_limited', message: '429' }
  await record([user('Hello')])
  // The agent's error arrives while its turn is running. The button to try again appears after the turn.
  await tell('error', failure)
  await seen('.toast strong').toEqual(['Too many requests. Try again in a moment.'])
  await record([user('Hello')], false)
  await seen('.toast .btn').toEqual(['Try again'])
  await press('Try again')
  await expect.poll(() => callsOf('nuv:agent:send-message').at(-1)).toMatchObject({ text: 'Hello' })
  await seen('.toast').toEqual([])

  await record([user('Hello'), text('h', 'Hi')], false)
  // Ends the request that "Try again" has opened. Otherwise the turn would still count as running,
  // and the missing button below would prove nothing about the answer.
  endTurn({})
  await tell('error', { code: 'rename_failed', message: '' })
  await seen('.toast strong').toEqual(['The chat couldn’t be renamed. Try again.'])
  expect(await read('.toast .btn')).toEqual([])
})

test('a message that couldn’t be sent returns to the text field', async () => {
  await page.click('.agent-composer textarea')
  await page.type('Remember this')
  await page.press('Enter')
  await expect.poll(() => callsOf('nuv:agent:send-message').at(-1)).toMatchObject({ text: 'Remember this' })
  // The field is emptied as soon as the message is sent. The text comes back only after the
  // failure, and only because nothing else has been typed meanwhile.
  expect(await page.hear()).toBe('textbox Go on…')
  endTurn({ failure: 'offline' })
  await expect.poll(() => page.hear()).toBe('textbox Go on… Remember this')
})

test('only the answer that was copied last is marked as copied, for a moment', async () => {
  await record([user('One'), text('a', '**First**'), user('Two'), text('b', 'Second')], false)
  await seen(ANSWER).toEqual(['First', 'Second'])
  await page.click('.agent-turn:first-child [aria-label="Copy as text"]')
  await page.click('.agent-turn:last-child [aria-label="Copy as text"]')
  // The clipboard gets the Markdown of the answer, not the text as displayed.
  await expect.poll(() => page.call('readCopied')).toEqual(['**First**', 'Second'])
  // The turns share one copying state, which holds a single id: copying the second answer takes
  // the mark from the first.
  await seen('.agent-turn:first-child [aria-label="Copied"]').toEqual([])
  await seen('.agent-answer [aria-label="Copied"]').toEqual([])
})

test('an answer can’t make the window load anything', async () => {
  // Expected in turn: the picture becomes a link with its name, the HTML tag stays text, the
  // script address isn't linked, "README.md" has no scheme and so isn't a link, and the full
  // address is one.
  const hostile =
    '![secret](https://x.test/?q=notes) <img src=x> [a](javascript:alert(1)) README.md https://y.test'
  await record([user('Read'), text('h', hostile)], false)
  await seen(`${ANSWER} a`).toEqual(['secret', 'https://y.test'])
  expect(await read(`${ANSWER} img`)).toEqual([])
})

test('a long answer doesn’t scroll while it arrives, unless the user has scrolled to its end', async () => {
  const lines = (count: number) => 'A line of a long answer.\n\n'.repeat(count)
  const place = () => page.call('readPlace', ANSWER)
  const items = [user('Long'), tool('success')]
  await record([...items, text('l', '', { streaming: true })])
  await delta('l', lines(40))
  await expect.poll(place).toBe(12)
  await delta('l', lines(10))
  expect(await place()).toBe(12)

  await page.call('scrollBy', 100)
  await delta('l', lines(10))
  // Scrolling by 100 moves the answer from 12 to −88. The text that arrives, and folding the view
  // later, must leave it there.
  expect(await place()).toBe(-88)
  await page.call('show', { isFolded: true })
  await expect.poll(() => page.call('isShown', ANSWER)).toBe(false)
  await page.call('show')
  await expect.poll(() => page.call('isShown', ANSWER)).toBe(true)
  expect(await place()).toBe(-88)

  // Far more than the length of the answer, so the thread stops at its end. From there it follows
  // the new lines, which push the top of the answer up.
  await page.call('scrollBy', 10_000)
  const atEnd = Number(await place())
  await delta('l', lines(10))
  await expect.poll(place).toBeLessThan(atEnd - 200)
  expect(await page.call('shrinkTo', 120, 300)).toBe(0)
})

test('where the list of conversations is available, a shortcut starts a new conversation', async () => {
  await page.call('show', { showHistory: true })
  await press('Show chats')
  await seen('.page-sidebar__header').toEqual(['Nuvra Agent Beta'])
  await page.call('pressShortcut', 'e')
  await seen('.agent-turn').toEqual([])
  // The count covers the whole run, so a stop sent in an earlier test would break it.
  expect(callsOf('nuv:agent:stop')).toHaveLength(1)
  await press('Hide chats')
  await seen('.page-sidebar').toEqual([])
})

test('a long conversation that the user opens is shown from its beginning', async () => {
  const said = Array.from({ length: 12 }, (_, index) => `Message ${index}`)
  // Sent without `record`, which is tied to the conversation "c". At first only the last 2 of the
  // 12 turns are drawn, so the check has to wait for the others.
  await tell('conversation-changed', {
    ...{ conversationId: 'long', unchanged: 0 },
    record: {
      conversationId: 'long',
      title: '',
      items: said.map(user),
      activeRun: false,
      updatedAt: createdAt,
    },
  })
  await seen('.agent-turn__message').toEqual(said)
})

test('without an account, the user gets a button to sign in instead of the text field', async () => {
  await page.call('show', { loggedIn: false })
  await seen('.agent-chat__footer').toEqual(['Sign in to use Nuvra Agent'])
})
