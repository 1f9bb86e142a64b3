/*
 * Calls the agent's tools by name, as a model would, with fakes for the services behind them. The
 * helper agentWith builds the whole tool list around a memory, an application and a prepared
 * answer of the user, and its use method runs the input through the tool's schema before executing
 * it. The tests cover what the tools pass on, what they refuse, and how they behave when calls
 * overlap or the turn is stopped.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import type { AgentMemory } from '#shared/agent/records'
import { buildAgentTools } from './agent-tools'
import type { AgentAppApi, AgentQuestion, AgentQuestionOutcome, AgentToolApi } from './environment'

// Restores the real clock even if a test with fake timers fails halfway.
afterEach(() => vi.useRealTimers())

const source = { name: 'Vantu', depth: 0 }

function agentWith({
  memory = {},
  toolApi = {},
  appApi,
  outcome = { kind: 'dismissed', reason: 'user_dismissed' },
}: {
  memory?: Partial<AgentMemory>
  toolApi?: Partial<AgentToolApi>
  /**
   * Without it the agent has no application to work with, and list_notes has to refuse.
   */
  appApi?: Partial<AgentAppApi>
  outcome?: AgentQuestionOutcome
}) {
  let stored: AgentMemory = { memory: '', isEnabled: true, updatedAt: null, ...memory }
  // The unused parameter gives mock.lastCall its type.
  const askUser = vi.fn(async (_question: AgentQuestion) => outcome)
  const delegate = vi.fn(async () => ({ ok: false as const, error: 'Sub-agent timed out' }))
  const memoryApi = {
    get: async () => stored,
    put: async (update: Partial<AgentMemory>) => {
      // Lets other calls run before the memory is stored. If remember_context didn't handle its
      // calls one after another, they would read the same old memory here and overwrite each
      // other's entries.
      await new Promise(setImmediate)
      stored = { ...stored, ...update }
      return stored
    },
    delete: async () => stored,
  }
  const environment = {
    toolApi: toolApi as AgentToolApi,
    appApi: appApi as AgentAppApi,
    memoryApi,
    askUser,
  }
  const tools = buildAgentTools({ environment, source, delegate })
  return {
    tools,
    askUser,
    delegate,
    // A function, since put replaces the stored object and a plain property would keep showing the
    // first one.
    memory: () => stored.memory,
    async use(name: string, input: object = {}, signal = new AbortController().signal): Promise<unknown> {
      // Because use is async, input that the schema refuses also shows up as a rejected promise.
      const { parameters, execute } = tools.find(tool => tool.name === name)!
      return execute(parameters.parse(input), { id: 'call', signal })
    },
  }
}

test('every tool describes its parameters to the model and accepts no others', () => {
  for (const { parameters } of agentWith({}).tools) {
    // The conversion throws if a parameter has a type that JSON Schema can't express.
    expect(z.toJSONSchema(parameters)).toMatchObject({ type: 'object', additionalProperties: false })
  }
})

// Beside a real change, blank texts and a null folder are dropped, so the first row changes just
// the color. In the second row the null folder is the only change, so it is meant and stays.
test.each([
  [{ colorTag: 'red', title: '', content: ' ', folderId: null }, { colorTag: 'red' }],
  [
    { folderId: null, ifUnmodifiedSince: 'v1' },
    { folderId: null, ifUnmodifiedSince: 'v1' },
  ],
  [
    { content: 'a', folderId: 'f' },
    { content: 'a', folderId: 'f' },
  ],
])('a model that updates a note with %j changes only %j', async (written, meant) => {
  const updateNote = vi.fn()
  await agentWith({ appApi: { updateNote } }).use('update_note', { id: 'n', ...written })
  expect(updateNote).toHaveBeenCalledExactlyOnceWith({ id: 'n', ...meant })
})

test('notes and settings can’t be reached without the application', () =>
  expect(agentWith({}).use('list_notes')).rejects.toThrow('该工具只能在 Nuvra 内置 Agent 中使用'))

test('a speech language that doesn’t exist is refused', async () => {
  const updateSettings = vi.fn()
  const agent = agentWith({ appApi: { updateSettings } })
  await expect(agent.use('update_app_settings', { speechLanguage: 'tlh' })).rejects.toThrow('speechLanguage')
  await agent.use('update_app_settings', { theme: 'dark' })
  // The single recorded call shows that the refused language never reached the application.
  expect(updateSettings.mock.calls).toEqual([[{ theme: 'dark' }]])
})

test('memories that are added at the same time are all stored, each only once', async () => {
  const agent = agentWith({ memory: { memory: '* Likes Tea\n' } })
  const remember = (memory: string) => agent.use('remember_context', { memory })
  const answers = await Promise.all(
    ['  works \n at  night ', 'has a dog', 'likes tea', 'HAS a dog'].map(remember),
  )
  // Whitespace inside an entry shrinks to single spaces. Duplicates are found regardless of case
  // and bullet: "likes tea" matches the old "* Likes Tea", and "HAS a dog" matches an entry from
  // the same batch.
  expect(agent.memory()).toBe('* Likes Tea\n- works at night\n- has a dog')
  // Each answer shows the memory right after its own call, so the first one doesn't mention the
  // dog yet.
  expect(answers).toEqual([
    { ok: true, stored: true, memory: '* Likes Tea\n- works at night' },
    { ok: true, stored: true, memory: agent.memory() },
    { ok: true, stored: false, reason: 'already_present' },
    { ok: true, stored: false, reason: 'already_present' },
  ])
})

test('after a turn was stopped, it stores no more memories', async () => {
  const agent = agentWith({})
  const turn = new AbortController()
  const remembering = ['a', 'b'].map(memory => agent.use('remember_context', { memory }, turn.signal))
  // Stops the turn in the same tick in which both calls began, before either may go on to store
  // its entry.
  turn.abort()
  for (const call of remembering) await expect(call).rejects.toThrow('remember_context was cancelled')
  expect(agent.memory()).toBe('')
})

test('a memory that is full or switched off stays as it is', async () => {
  const full = agentWith({ memory: { memory: 'm'.repeat(3990) } })
  // With its line break and bullet the entry takes 11 characters, which would make 4001 with the
  // 3990 that are there.
  await expect(full.use('remember_context', { memory: 'too long' })).rejects.toThrow('Memory is full')
  // A blank entry is reported as such, even though the memory is full.
  await expect(full.use('remember_context', { memory: ' ' })).rejects.toThrow('requires a memory entry')
  const off = agentWith({ memory: { isEnabled: false } })
  expect(await off.use('remember_context', { memory: 'a' })).toEqual({ ok: false, reason: 'memory_disabled' })
  expect([full.memory().length, off.memory()]).toEqual([3990, ''])
})

test('a web search is aborted after 30 seconds, or when the turn is stopped', async () => {
  vi.useFakeTimers()
  // This search settles only when its signal is aborted. The tool therefore has to abort it, and
  // to replace the plain "aborted" with a message that names the cause.
  const webSearch: AgentToolApi['webSearch'] = ({ signal }) =>
    new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('aborted'))))
  const agent = agentWith({ toolApi: { webSearch } })
  // The expectation is attached before the clock moves, so that the rejection is already handled
  // when it comes. This call has a signal of its own, so stopping the other turn doesn't end it.
  const timedOut = expect(agent.use('web_search', { query: 'a' })).rejects.toThrow(
    'web_search timed out after 30s',
  )
  const turn = new AbortController()
  const cancelled = expect(agent.use('web_search', { query: 'a' }, turn.signal)).rejects.toThrow(
    'web_search was cancelled',
  )
  turn.abort()
  await cancelled
  await vi.advanceTimersByTimeAsync(30_000)
  await timedOut
  expect(vi.getTimerCount()).toBe(0)
})

test('web_fetch accepts only http and https URLs', async () => {
  const webFetch = vi.fn(async () => {
    throw new Error('refused by the service')
  })
  const agent = agentWith({ toolApi: { webFetch } })
  // This is a valid URL with the wrong scheme, while "a.test" below isn't a URL at all. Neither
  // may reach the service.
  await expect(agent.use('web_fetch', { url: 'ftp://a.test' })).rejects.toThrow(
    'only supports http and https',
  )
  await expect(agent.use('web_fetch', { url: 'a.test' })).rejects.toThrow('Invalid URL')
  expect(webFetch).not.toHaveBeenCalled()
  // An error of the service itself reaches the caller with its own message.
  await expect(agent.use('web_fetch', { url: 'https://a.test' })).rejects.toThrow('refused by the service')
})

test('ask_user shows numbered options, and the user may also answer in their own words', async () => {
  const answer = { type: 'custom', value: 'later' } as const
  const agent = agentWith({ outcome: { kind: 'answered', answer } })
  // A blank label falls back to the value, a blank description is dropped, and the options are
  // numbered from 1.
  const options = [
    { label: ' ', value: 'now' },
    { label: 'Later ', value: 'later', description: ' ' },
  ]
  expect(await agent.use('ask_user', { question: ' When? ', options })).toEqual({ answer })
  expect(agent.askUser.mock.lastCall?.[0]).toMatchObject({
    question: 'When?',
    options: [
      { index: 1, label: 'now', value: 'now' },
      { index: 2, label: 'Later', value: 'later', description: undefined },
    ],
    allowCustomInput: true,
    source,
  })
  // A question that the user dismisses is a normal result for the model, not an error.
  expect(await agentWith({}).use('ask_user', { question: 'Why?' })).toEqual({
    cancelled: true,
    reason: 'user_dismissed',
  })
})

test('the error of a delegated task is returned as its result', async () => {
  const agent = agentWith({})
  expect(
    await agent.use('delegate_task', { task: ' find out ', context: ' ', allowedTools: ['ls'] }),
  ).toEqual({
    ok: false,
    error: 'Sub-agent timed out',
  })
  // The task arrives trimmed, and the blank context as undefined.
  expect(agent.delegate).toHaveBeenCalledWith(
    { task: 'find out', context: undefined, allowedTools: ['ls'] },
    expect.any(AbortSignal),
  )
  await expect(agent.use('delegate_task', { task: ' ' })).rejects.toThrow('requires a task')
})
