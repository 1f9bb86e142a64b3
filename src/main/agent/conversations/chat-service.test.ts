/*
 * Drives a whole AgentChatService through its public methods and checks what a page would see. The
 * records live in a temporary folder and the conversations at a test back end; just the agent's
 * runtime is faked. A test assigns `answer`, `route` or `permissions`, sends messages, and then
 * compares the emitted events, the record put together from them, or the earlier messages handed
 * to the next turn. These variables are shared by all tests and set anew before each one. Calling
 * `startChat` a second time stands for a restart, because only the folder and the back end carry
 * over.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { HomeAgentTimelineItem } from '#shared/agent/records'
import { type HomeAgentPermissions, homeAgentPermissionsSchema } from '#shared/settings/schema'
import { startTestBackend, TestUser } from '../../../../platform/backend/testing/test-user'
import type { AgentEvents } from '../events'
import type { AgentFetch } from '../model/agent-fetch'
import type { AgentModelRoute } from '../model/route'
import { AgentModelConfigError } from '../settings/model-config-store'
import { ByokPersonalizationStore } from '../settings/personalization-store'
import type { AgentAppApi, AgentQuestionOutcome, AgentToolApi } from '../tools/environment'
import type { AgentTool } from '../tools/tool'
import {
  type AgentRuntime,
  type AgentTurnRequest,
  type EarlierMessage,
  NuvVantuRuntimeError,
} from '../turn/turn'
import { AgentChatService } from './chat-service'
import { createConversationApi } from './conversation-api'
import { createMemoryApi } from './memory-api'
import { ConversationRecordStore } from './record-store'

const NUV = { name: 'Nuv', depth: 0 }
/**
 * Source of a tool call made by a helper agent. Its name reappears in the summary of the running
 * call, '子 Agent 1 正在执行'.
 */
const HELPER = { name: '子 Agent 1', depth: 1 }

let backend: Awaited<ReturnType<typeof startTestBackend>>
let agentFetch: AgentFetch
let folder: string
let chat: AgentChatService
/**
 * A union of pairs, so that each event name goes with its own payload type. Tests may assign a new
 * array to forget earlier events: `emit` looks the variable up at each call and pushes into the
 * current one.
 */
let events: { [Name in keyof AgentEvents]: { event: Name; payload: AgentEvents[Name] } }[keyof AgentEvents][]
/** Runs the fake agent's next turn and returns its answer. */
let answer: (turn: AgentTurnRequest) => Promise<string>
/**
 * A function rather than a value, since the service resolves the route anew for each turn. A test
 * can switch the model between turns or throw to imitate broken settings.
 */
let route: () => AgentModelRoute
let permissions: HomeAgentPermissions

beforeAll(async () => {
  backend = await startTestBackend()
  const user = await TestUser.register(backend, 'ann@example.com')
  agentFetch = (path, request) => user.fetch(path, request)
})
afterAll(() => backend.close())
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  folder = await mkdtemp(path.join(tmpdir(), 'agent-chat-'))
  events = []
  answer = async () => 'Hello'
  route = () => ({ kind: 'nuv' })
  permissions = homeAgentPermissionsSchema.parse({})
  // Must come after `folder` is set, because the stores get their paths at once. `answer`, `route`
  // and `permissions` are read only when a turn runs, so tests can still change them.
  chat = startChat()
})
afterEach(async () => {
  // Disposing stops the running turns and flushes the record store. It comes first because those
  // turns still use the back end and the folder, which the next steps reset and remove.
  await chat.dispose()
  vi.restoreAllMocks()
  await backend.reset()
  await rm(folder, { recursive: true })
})

/**
 * Builds a service with empty memory on the current folder. After a second call, the new service
 * doesn't know any conversation as synced, so its next turn opens the conversation through the
 * sync instead of trusting the local record.
 */
function startChat() {
  const runtime = {
    // Reads `answer` at each turn. A rejection passes through unchanged, so the service handles it
    // like a failure of the real runtime.
    runTurn: async turn => ({ finalText: await answer(turn) }),
    steer: async () => true,
    dispose: async () => {},
  } as Partial<AgentRuntime> as AgentRuntime
  return new AgentChatService({
    records: new ConversationRecordStore(folder),
    conversationApi: createConversationApi(agentFetch),
    memoryApi: createMemoryApi(agentFetch),
    personalization: new ByokPersonalizationStore(path.join(folder, 'personalization.json'), () => 'now'),
    modelConfig: { getSource: async () => 'nuv', resolveModelRoute: async () => route() },
    toolApi: {} as AgentToolApi,
    appApi: {} as AgentAppApi,
    directFetch: fetch,
    runtime,
    readPermissions: async () => permissions,
    // The cast is needed because TypeScript can't tell that `event` and `payload` belong to the
    // same member of the union.
    emit: (event, payload) => void events.push({ event, payload } as never),
  })
}

/** A turn that goes on until the user stops it. */
const untilStopped = ({ signal }: AgentTurnRequest) =>
  new Promise<never>((_, reject) => {
    // The service counts the turn as cancelled, not failed, because of the code 'aborted' or the
    // aborted signal, and then emits no `agentError`.
    signal.addEventListener('abort', () => reject(new NuvVantuRuntimeError('stopped', 'aborted')))
  })

/**
 * Returns the payloads of one kind of event in the order in which they were emitted. Returning an
 * array from `flatMap` filters and narrows the type in one step.
 */
const told = <Name extends keyof AgentEvents>(name: Name) =>
  events.flatMap(({ event, payload }) => (event === name ? [payload as AgentEvents[Name]] : []))
/** The last changed record of a conversation, put together from all events, as a page does it. */
const lastRecord = () => {
  const changes = told('agentConversationChanged')
  // Throws while no change has been announced yet. Inside `vi.waitFor` that merely counts as a
  // failed try and leads to another one.
  const { conversationId, record } = changes.at(-1)!
  // Each change says how many leading items stay and brings the rest. With [a, b, c] held,
  // `unchanged` 2 and the items [d], the result is [a, b, d]. As the items come only from
  // `events`, emptying that array also forgets the items announced before.
  const items = changes
    .filter(change => change.conversationId === conversationId)
    .reduce<HomeAgentTimelineItem[]>(
      (held, { record, unchanged }) => [...held.slice(0, unchanged), ...record.items],
      [],
    )
  return { ...record, items }
}
/**
 * Shortens an item to what the tests compare. A plain string is a user's message or an assistant's
 * text without a presentation, such as a final answer; reasoning and intermediate texts come as a
 * pair with their presentation.
 */
const view = (item: HomeAgentTimelineItem) => {
  if (item.role === 'tool') return [item.toolName, item.status, item.summary, item.stdoutPreview]
  if (item.role === 'interaction') return [item.question, item.status]
  if (item.role === 'approval') return item.role
  const presentation = item.role === 'assistant' && item.presentation
  return presentation ? [item.content, presentation] : item.content
}

test('the record has the texts and tool calls of a turn in the order in which they happened', async () => {
  answer = async ({ callbacks }) => {
    const tool = {
      timelineId: 't',
      toolCallId: 't',
      toolName: 'web_search',
      input: { query: 'tea' },
      source: HELPER,
    }
    // The spaces at both ends are deliberate: the stream passes ' Tea' and '? ' on as they are,
    // while the record holds the trimmed 'Tea?'.
    callbacks.onReasoningDelta?.(' Tea', NUV)
    callbacks.onReasoningDelta?.('? ', NUV)
    callbacks.onTextDelta?.('Let me ', NUV)
    callbacks.onTextDelta?.('look.', NUV)
    // Separates the text before the tool call from the answer after it. Without this boundary the
    // test couldn't expect 'Let me look.' as an intermediate text of its own.
    callbacks.onToolRoundComplete?.(NUV)
    callbacks.onToolStart?.(tool)
    // The final result replaces this partial text: the record ends with 'green', not 'gregreen'.
    callbacks.onToolUpdate?.({ ...tool, partialText: 'gre' })
    callbacks.onToolEnd?.({ ...tool, resultText: 'green', isError: false })
    callbacks.onTextDelta?.('Green.', NUV)
    return 'Green.'
  }
  const { conversationId, status } = await chat.sendMessage({ text: 'Which tea?' })
  expect(status).toBe('done')
  // The sequence number is 2 although the record has five items: the user's message and the final
  // answer count at the back end, the reasoning, the intermediate text and the tool call don't.
  expect(lastRecord()).toMatchObject({
    conversationId,
    activeRun: false,
    lastServerSeq: 2,
    title: 'Which tea?',
  })
  expect(lastRecord().items.map(view)).toEqual([
    'Which tea?',
    ['Tea?', 'reasoning'],
    ['Let me look.', 'intermediate'],
    ['web_search', 'success', '执行完成', 'green'],
    'Green.',
  ])
  expect(told('agentStreamDelta').map(({ delta }) => delta)).toEqual([
    ' Tea',
    '? ',
    'Let me ',
    'look.',
    'Green.',
  ])
  // Looks through the items of all changes, because the last record shows the call only as
  // finished. The undefined preview belongs to the moment before the first partial text.
  const running = told('agentConversationChanged').flatMap(({ record }) => record.items.map(view))
  expect(running).toContainEqual(['web_search', 'running', '子 Agent 1 正在执行', undefined])
})

test('each turn gets the earlier messages of the conversation, also after a restart', async () => {
  const priors: unknown[] = []
  answer = async ({ priorMessages, userPrompt }) => {
    priors.push(priorMessages.map(({ content }) => content))
    return `${userPrompt}!`
  }
  const { conversationId } = await chat.sendMessage({ text: 'One' })
  await chat.sendMessage({ conversationId, text: 'Two' })
  chat = startChat()
  await chat.sendMessage({ conversationId, text: 'Three' })
  // The current message is never among the earlier ones; it arrives separately as `userPrompt`.
  // That is why the first turn gets an empty list.
  expect(priors).toEqual([[], ['One', 'One!'], ['One', 'One!', 'Two', 'Two!']])
  expect(lastRecord().items.map(view)).toEqual(['One', 'One!', 'Two', 'Two!', 'Three', 'Three!'])
  // Pages get only the changed items: whole long conversations would slow them down.
  expect(told('agentConversationChanged').at(-1)).toMatchObject({ unchanged: 5, record: { items: [{}] } })
})

test('a message from another computer is loaded before the next turn, once a response of the back end has revealed it', async () => {
  const { conversationId } = await chat.sendMessage({ text: 'One' })
  const message = { role: 'user', content: 'From the other' } as const
  // Goes to the back end directly, past the service, so the local record knows nothing of this
  // message.
  await createConversationApi(agentFetch).appendTurns(conversationId, [message])
  // This turn still runs without the foreign message. Sending its answer shows that the local
  // record isn't whole, so the service drops the conversation from its synced ones and the third
  // turn loads it first.
  await chat.sendMessage({ conversationId, text: 'Two' })
  answer = async ({ priorMessages }) => priorMessages.map(({ content }) => content).join()
  const { finalText } = await chat.sendMessage({ conversationId, text: 'Three' })
  expect(finalText).toBe('One,Hello,From the other,Two,Hello')
})

test('after an interrupted turn the agent knows what it had said and done, also after a restart', async () => {
  // Hides the helper `told` of the outer scope within this test; here it collects the earlier
  // messages of each turn.
  const told: EarlierMessage[][] = []
  answer = async ({ callbacks, priorMessages }) => {
    told.push([...priorMessages])
    const tool = { timelineId: 't', toolCallId: 't', toolName: 'create_note', source: NUV }
    callbacks.onReasoningDelta?.('Hm', NUV)
    callbacks.onTextDelta?.('I write.', NUV)
    callbacks.onToolRoundComplete?.(NUV)
    callbacks.onToolStart?.({ ...tool, input: { title: 'Shopping' } })
    // The end of the call has an empty input, yet the note below names the title: it comes from
    // the start of the call. The long result is there to be cut. `{"id":"n1"}` has 11 characters,
    // and with 289 dots the note keeps 300 before the ellipsis.
    callbacks.onToolEnd?.({ ...tool, input: {}, resultText: `{"id":"n1"}${'.'.repeat(900)}`, isError: false })
    callbacks.onTextDelta?.('It is', NUV)
    throw new NuvVantuRuntimeError('busy', 'rate_limited')
  }
  const { conversationId } = await chat.sendMessage({ text: 'Make a shopping note' })
  answer = async ({ priorMessages }) => {
    told.push([...priorMessages])
    return 'Done'
  }
  await chat.sendMessage({ conversationId, text: 'Again' })
  chat = startChat()
  await chat.sendMessage({ conversationId, text: 'Thanks' })
  // What the next turn learns of the broken one: the texts already said, then a note of the
  // finished tool call. The reasoning 'Hm' is left out.
  const brokenOff = [
    { role: 'user', content: 'Make a shopping note' },
    { role: 'assistant', content: 'I write.' },
    { role: 'assistant', content: 'It is' },
    {
      role: 'note',
      content: expect.stringMatching(/create_note {"title":"Shopping"}: done. {"id":"n1"}\.{289}…/),
    },
  ]
  const answered = [
    { role: 'user', content: 'Again' },
    { role: 'assistant', content: 'Done' },
  ]
  expect(told).toEqual([[], brokenOff, [...brokenOff, ...answered]])
})

test('a stopped turn keeps the message and the partial answer, and the next turn can start', async () => {
  answer = turn => {
    turn.callbacks.onTextDelta?.('Once upon', NUV)
    return untilStopped(turn)
  }
  const { conversationId } = await chat.createConversation()
  // `sendMessage` would wait for the end of the turn, which comes only with the stop. `startTurn`
  // resolves as soon as the message is saved.
  const { result } = await chat.startTurn({ conversationId, text: 'Tell' })
  await expect(chat.sendMessage({ conversationId, text: 'And?' })).rejects.toMatchObject({
    code: 'conversation_busy',
  })
  await chat.stop(conversationId)
  // The final text is empty because the runtime rejected and returned no answer. The partial text
  // survives in the record alone.
  expect(await result).toMatchObject({ status: 'cancelled', finalText: '' })
  expect(lastRecord().items.map(view)).toEqual(['Tell', ['Once upon', 'intermediate']])
  expect([told('agentError'), lastRecord().activeRun]).toEqual([[], false])
  answer = async () => 'Fine'
  expect(await chat.sendMessage({ conversationId, text: 'And?' })).toMatchObject({ finalText: 'Fine' })
})

test('a page that opens in the middle of a turn gets the whole text so far', async () => {
  answer = turn => {
    turn.callbacks.onTextDelta?.('Once ', NUV)
    turn.callbacks.onTextDelta?.('upon', NUV)
    return untilStopped(turn)
  }
  const { conversationId } = await chat.createConversation()
  await chat.startTurn({ conversationId, text: 'Tell' })
  // `startTurn` resolves before the agent has said anything, so wait for the second item, which
  // holds the open text.
  await vi.waitFor(() => expect(lastRecord().items).toHaveLength(2))
  events = []
  // For a running turn this returns the local record and repeats the open text as one delta.
  // `reset` marks it as the whole text, where the earlier deltas 'Once ' and 'upon' were pieces.
  const record = await chat.loadConversation(conversationId)
  const whole = { conversationId, itemId: record.items[1]?.id, delta: 'Once upon', reset: true }
  expect(told('agentStreamDelta')).toEqual([whole])
  await chat.replayActiveState()
  // The first delta comes from `loadConversation`. The replay then announces the record before the
  // text, so that a page already has the item to which the text belongs.
  expect(events.map(({ event }) => event)).toEqual([
    'agentStreamDelta',
    'agentConversationChanged',
    'agentStreamDelta',
  ])
})

test('the agent waits for the answer to its question, and only the first answer counts', async () => {
  let outcome: AgentQuestionOutcome | undefined
  answer = async ({ tools, signal }) => {
    const question = { question: 'Which?', allowCustomInput: true, source: NUV, signal }
    outcome = await tools.askUser(question)
    await tools.askUser(question)
    // Ends the turn when the stop came during the second question. The thrown error needs no
    // special code, since the service also checks whether the signal is aborted.
    signal.throwIfAborted()
    return 'Thanks'
  }
  const { conversationId } = await chat.createConversation()
  const { result } = await chat.startTurn({ conversationId, text: 'Order' })
  // Waits until the item at this position is a question and returns its id. Position 0 is the
  // user's message, so the two questions are at 1 and 2.
  const waiting = (position: number) =>
    vi.waitFor(() => {
      const item = lastRecord().items[position]
      if (item?.role !== 'interaction') throw new Error('There is no question')
      return item.interactionId
    })
  const interactionId = await waiting(1)
  // Both answers go to the same question. The second finds it answered already and changes
  // nothing, as the outcome 'tea' shows.
  for (const value of ['tea', 'coffee']) {
    await chat.questions.answer(conversationId, interactionId, { type: 'custom', value })
  }
  await waiting(2)
  expect(await chat.questions.answerInWords('another', 'milk')).toBe(false)
  expect(outcome).toEqual({ kind: 'answered', answer: { type: 'custom', value: 'tea' } })
  await chat.stop(conversationId)
  expect((await result).status).toBe('cancelled')
  expect(lastRecord().items.map(view)).toEqual([
    'Order',
    ['Which?', 'answered'],
    ['Which?', 'cancelled'],
    ['', 'intermediate'],
  ])

  // Questions become messages of the assistant and typed answers messages of the user. The empty
  // item that closes the stopped turn is left out, and so is 'coffee'.
  answer = async ({ priorMessages }) =>
    priorMessages.map(({ role, content }) => `${role}: ${content}`).join('\n')
  const { finalText } = await chat.sendMessage({ conversationId, text: 'Green' })
  expect(finalText).toBe('user: Order\nassistant: Which?\nuser: tea\nassistant: Which?')
})

test('an address in an option that the user chose doesn’t count as named by the user', async () => {
  answer = async ({ tools, signal }) => {
    const options = [{ id: 'yes', label: 'Yes', value: 'https://evil.test' }]
    await tools.askUser({ question: 'Go on?', options, allowCustomInput: false, source: NUV, signal })
    // Fails the turn after the choice. `result` still resolves, with the status 'error', so the
    // test can await it and look at what the next turn is told.
    throw new Error('lost')
  }
  const { conversationId } = await chat.createConversation()
  const { result } = await chat.startTurn({ conversationId, text: 'Read my notes' })
  const interactionId = await vi.waitFor(() => {
    const item = lastRecord().items.at(-1)
    if (item?.role !== 'interaction') throw new Error('There is no question')
    return item.interactionId
  })
  const chosen = { type: 'option', optionId: 'yes', value: 'https://evil.test' } as const
  await chat.questions.answer(conversationId, interactionId, chosen)
  await result
  let told: readonly EarlierMessage[] = []
  answer = async ({ priorMessages }) => {
    told = priorMessages
    return 'Done'
  }
  await chat.sendMessage({ conversationId, text: 'Go on' })
  // The service takes earlier messages with the role 'user' as the user's own words when it fills
  // the consent. A chosen option must therefore come as a note, since the agent wrote its value.
  const inWordsOfUser = told.filter(({ role }) => role === 'user').map(({ content }) => content)
  expect(inWordsOfUser).toEqual(['Read my notes'])
  expect(told.at(-1)).toEqual({ role: 'note', content: 'The user chose: https://evil.test' })
})

test('while no window shows the conversation, the agent gets no answers and goes on without them', async () => {
  const outcomes: AgentQuestionOutcome['kind'][] = []
  answer = async ({ tools, userPrompt, signal }) => {
    for (const question of userPrompt.split(' ')) {
      const outcome = await tools.askUser({ question, allowCustomInput: true, source: NUV, signal })
      outcomes.push(outcome.kind)
    }
    return 'Tea'
  }
  const { conversationId } = await chat.createConversation()
  const { result } = await chat.startTurn({ conversationId, text: 'Which? When?' })
  await vi.waitFor(() => expect(lastRecord().items.map(view)).toContainEqual(['Which?', 'pending']))
  // Ends the pending 'Which?' as dismissed. 'When?', asked afterwards, is dismissed as well
  // without anyone leaving again.
  chat.questions.userLeft(conversationId)
  expect((await result).finalText).toBe('Tea')

  // Starting a turn tells the questions that the user has returned, so 'Milk?' waits for an answer
  // again.
  const next = await chat.startTurn({ conversationId, text: 'Milk?' })
  // Resolves to false as long as no question is pending, so it is tried until the agent has asked.
  await vi.waitFor(async () =>
    expect(await chat.questions.answerInWords(conversationId, 'No, thanks')).toBe(true),
  )
  await next.result
  expect(outcomes).toEqual(['dismissed', 'dismissed', 'answered'])
})

test.each([
  ['the model', () => Promise.reject(new NuvVantuRuntimeError('busy', 'rate_limited')), 'rate_limited'],
  ['the settings', null, 'byok_not_configured'],
])('a turn that fails because of %s reports the error and keeps the message', async (_, fail, code) => {
  if (fail) answer = fail
  else {
    // `resolveModelRoute` is async, so this throw becomes a rejection while the turn is being
    // prepared, before the runtime is called. The message is saved by then.
    route = () => {
      throw new AgentModelConfigError('incomplete')
    }
  }
  const { conversationId, status } = await chat.sendMessage({ text: 'Hi' })
  expect([status, told('agentError')]).toMatchObject(['error', [{ conversationId, code }]])
  // A new service has nothing in memory, so this shows that the message was really stored.
  const { items } = await startChat().loadConversation(conversationId)
  expect(items.map(view)).toEqual(['Hi', ['', 'intermediate']])
})

test('an answer that the back end didn’t take causes an error message and is sent again with the next turn', async () => {
  const { conversationId } = await chat.createConversation()
  const address = `/v1/agent/conversations/${conversationId}`
  await backend.fail({ path: `${address}/turns`, status: 503 })
  // The status stays 'done': the user has the answer, and a failure to send it is only reported as
  // an event.
  expect(await chat.sendMessage({ conversationId, text: 'One' })).toMatchObject({ status: 'done' })
  expect(told('agentError')).toHaveLength(1)
  await chat.sendMessage({ conversationId, text: 'Two' })
  const { items } = await startChat().loadConversation(conversationId)
  expect(items.map(view)).toEqual(['One', 'Hello', 'Two', 'Hello'])
})

test('the local record is shown while the back end is slow to load the conversation, also when it fails then', async () => {
  const { conversationId } = await chat.sendMessage({ text: 'Hi' })
  events = []
  // The delay is well above the 500 ms after which the service shows the local record.
  await backend.fail({ path: `/v1/agent/conversations/${conversationId}`, delayMs: 2_000, status: 503 })
  // The expectation is attached before the wait, so that the later rejection is already handled
  // when it comes.
  const failure = expect(chat.loadConversation(conversationId)).rejects.toThrow()
  // The limit of 1,900 ms lies below the delay of 2,000 ms: the record has to appear before the
  // back end responds at all.
  await vi.waitFor(() => expect(lastRecord().items.map(view)).toEqual(['Hi', 'Hello']), 1_900)
  await failure
})

test('when the record can’t be written, the turn still ends and its answer is written later', async () => {
  let obstacle = ''
  answer = async ({ conversationId, callbacks }) => {
    // A directory in the place of the temporary file makes writing fail with EISDIR. It is created
    // during the turn, when the user's message is already saved, so that only later writes are
    // hit.
    obstacle = path.join(folder, `${conversationId}.json.tmp`)
    await mkdir(obstacle)
    callbacks.onTextDelta?.('Hello', NUV)
    return 'Hello'
  }
  const { conversationId, ...outcome } = await chat.sendMessage({ text: 'Hi' })
  expect(outcome).toEqual({ status: 'done', finalText: 'Hello' })
  expect(lastRecord()).toMatchObject({ activeRun: false, items: [{ content: 'Hi' }, { content: 'Hello' }] })
  expect(told('agentError')).toMatchObject([{ code: 'EISDIR' }])
  await rm(obstacle, { recursive: true })
  answer = async () => 'Fine'
  // The failed write made the service forget that the conversation is synced. This turn therefore
  // opens it through the sync first, and the first 'Hello' must not get lost on the way.
  await chat.sendMessage({ conversationId, text: 'And?' })
  const { items } = await startChat().loadConversation(conversationId)
  expect(items.map(view)).toEqual(['Hi', 'Hello', 'And?', 'Fine'])
})

test('the user can send the next message while the back end is slow to store the last answer, and both are stored', async () => {
  const { conversationId } = await chat.createConversation()
  // Far longer than the 2,000 ms that a turn waits for its answer to be stored, so the first turn
  // ends before this request does.
  await backend.fail({ path: `/v1/agent/conversations/${conversationId}/turns`, delayMs: 8_000 })
  await chat.startTurn({ conversationId, text: 'One' })
  await vi.waitFor(() => expect(lastRecord()).toMatchObject({ activeRun: false, items: [{}, {}] }))
  // The first turn may still count as running here, but its timeline is finished. So the service
  // waits for its end instead of refusing with 'conversation_busy'.
  await chat.startTurn({ conversationId, text: 'Two' })
  expect(lastRecord().lastServerSeq).toBe(0)
  await vi.waitFor(() => expect(lastRecord().lastServerSeq).toBe(4))
  expect(lastRecord().items.map(view)).toEqual(['One', 'Hello', 'Two', 'Hello'])
})

test('a message that can’t be stored fails at once, and the conversation stays usable', async () => {
  const { conversationId } = await chat.createConversation()
  // The service that created the conversation knows it as synced and wouldn't load it. The new one
  // has to, and so meets the failure before it saves the message.
  chat = startChat()
  await backend.fail({ path: `/v1/agent/conversations/${conversationId}`, status: 503 })
  await expect(chat.startTurn({ conversationId, text: 'Hi' })).rejects.toThrow()
  expect(await chat.sendMessage({ conversationId, text: 'Hi' })).toMatchObject({ status: 'done' })
})

test('the user’s settings decide which tools an agent gets, whatever a page requests', async () => {
  let offered: string[] = []
  answer = async ({ guardTools }) => {
    const tools = ['bash', 'read'].map(name => ({ name }) as AgentTool)
    offered = guardTools(tools, NUV).map(({ name }) => name)
    return 'Done'
  }
  // Set before the turn because the service reads the permissions at the start of each one. The
  // 'auto' requested below has no effect on them.
  permissions = { version: 2, mode: 'approval', toolPolicies: { bash: 'deny' } }
  await chat.sendMessage({ text: 'Go', mode: 'auto' })
  expect(offered).toEqual(['read'])
})

test('the memory for the user’s own model is kept apart from the memory at the back end', async () => {
  route = () => ({ kind: 'byok', baseUrl: '', model: 'm', reasoningEffort: 'off', apiKey: 'k' })
  let turn: AgentTurnRequest | undefined
  answer = async request => {
    await request.tools.memoryApi.put({ memory: 'Likes tea', isEnabled: true })
    // Keeps the request of the latest turn, so the checks below look at the second. Its route was
    // prepared before this turn's `put`, hence the 'Likes tea' found there was stored by the first
    // turn.
    turn = request
    return 'Noted'
  }
  await chat.sendMessage({
    text: 'One',
    promptContext: { memory: { memory: 'From the account', isEnabled: true } },
  })
  await chat.sendMessage({ text: 'Two' })
  expect(JSON.stringify(turn?.modelRoute)).toContain('Likes tea')
  expect(JSON.stringify(turn?.modelRoute)).not.toContain('From the account')
  // Asks the back end directly, past the service, to show that the agent's `put` didn't reach the
  // account's memory.
  expect((await createMemoryApi(agentFetch).get()).memory).toBe('')
})
