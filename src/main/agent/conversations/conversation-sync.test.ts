import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { HomeAgentTimelineItem } from '#shared/agent/records'
import { startTestBackend, TestUser } from '../../../../platform/backend/testing/test-user'
import { createConversationApi } from './conversation-api'
import { ConversationSync } from './conversation-sync'
import { ConversationRecordStore } from './record-store'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let user: TestUser
let folder: string
let records: ConversationRecordStore
let api: ReturnType<typeof createConversationApi>
let sync: ConversationSync
let id: string

beforeAll(async () => {
  backend = await startTestBackend()
  user = await TestUser.register(backend, 'ann@example.com')
})
afterAll(() => backend.close())
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  folder = await mkdtemp(path.join(tmpdir(), 'conversation-sync-'))
  records = new ConversationRecordStore(folder)
  api = createConversationApi((path, request) => user.fetch(path, request))
  sync = new ConversationSync({ records, api, now: () => '2026' })
  id = (await api.create()).id
})
afterEach(async () => {
  vi.restoreAllMocks()
  await backend.reset()
  await rm(folder, { recursive: true })
})

type Assistant = Extract<HomeAgentTimelineItem, { role: 'assistant' }>
let items = 0
const asked = (content: string): HomeAgentTimelineItem => ({
  id: `item-${++items}`,
  role: 'user',
  content,
  createdAt: '',
})
const answered = (content: string, more: Partial<Assistant> = {}): HomeAgentTimelineItem => ({
  id: `item-${++items}`,
  role: 'assistant',
  content,
  createdAt: '',
  ...more,
})
const thought = (content: string) => answered(content, { presentation: 'reasoning' })

/** Adds a complete turn to the local record and tries to send it to the back end. */
async function takeTurn(question: string, answer: string) {
  for (const item of [asked(question), thought(`${answer}?`), answered(answer, { unsent: true })]) {
    await records.upsertItem(id, item)
  }
  await sync.sendAnswers(id).catch(() => {})
}
const shown = async () => {
  const { items } = await sync.open(id)
  return items.map(item => ('content' in item ? item.content : item.role))
}
const kept = async () => (await api.get(id)).messages.map(({ content }) => content)

test('the agent’s reasoning is shown until the back end has messages that the local record lacks', async () => {
  await takeTurn('Hi', 'Hello')
  expect(await shown()).toEqual(['Hi', 'Hello?', 'Hello'])
  expect(await sync.open(id)).toMatchObject({ title: 'Hi', lastServerSeq: 2 })

  await api.appendTurns(id, [{ role: 'user', content: 'From the phone' }])
  expect(await shown()).toEqual(['Hi', 'Hello', 'From the phone'])
})

test('messages without an answer stay, also when all others are loaded from the back end', async () => {
  await records.upsertItem(id, asked('Lost?'))
  await records.upsertItem(id, answered('Well', { presentation: 'intermediate' }))
  expect(await shown()).toEqual(['Lost?', 'Well'])
  await takeTurn('Hi', 'Hello')
  expect(await shown()).toEqual(['Lost?', 'Well', 'Hi', 'Hello?', 'Hello'])
  await api.appendTurns(id, [{ role: 'user', content: 'From the phone' }])
  expect(await shown()).toEqual(['Lost?', 'Well', 'Hi', 'Hello', 'From the phone'])
})

test.each([
  ['refused', { status: 503 }, []],
  ['taken with its reply lost', { cut: true }, ['Hi', 'Hello']],
])(
  'an answered turn that was %s is stored only once after the conversation is opened again',
  async (_, fault, first) => {
    await backend.fail({ path: `/v1/agent/conversations/${id}/turns`, ...fault })
    await takeTurn('Hi', 'Hello')
    expect(await kept()).toEqual(first)
    expect(await Promise.all([shown(), shown()])).toEqual(Array(2).fill(['Hi', 'Hello?', 'Hello']))
    expect(await kept()).toEqual(['Hi', 'Hello'])
  },
)

test('a turn whose confirmation got lost while a page opened the conversation is not sent again', async () => {
  for (const item of [asked('Hi'), answered('Hello', { unsent: true })]) await records.upsertItem(id, item)
  await backend.fail({ path: `/v1/agent/conversations/${id}/turns`, cut: true })
  await sync.open(id)
  await sync.sendAnswers(id)
  expect(await kept()).toEqual(['Hi', 'Hello'])
})

test('a conversation that is deleted while its last turn is sent stays deleted', async () => {
  for (const item of [asked('Hi'), answered('Hello', { unsent: true })]) await records.upsertItem(id, item)
  vi.spyOn(api, 'appendTurns').mockImplementation(async () => {
    await records.delete(id)
    return { appended: 2, lastSeq: 2 }
  })
  await sync.sendAnswers(id)
  expect(await records.read(id)).toBeNull()
})

test('a turn also sends earlier turns that couldn’t be sent', async () => {
  await backend.fail({ path: `/v1/agent/conversations/${id}/turns`, cut: true })
  await takeTurn('Hi', 'Hello')
  await backend.fail({ path: `/v1/agent/conversations/${id}/turns`, status: 503 })
  await takeTurn('Hi', 'Hello again')
  await takeTurn('Bye', 'See you')
  expect(await kept()).toEqual(['Hi', 'Hello', 'Hi', 'Hello again', 'Bye', 'See you'])
})

test('a turn that the back end rejects doesn’t block the following ones', async () => {
  const refuse = (times: number) =>
    backend.fail({ path: `/v1/agent/conversations/${id}/turns`, status: 422, times })
  await refuse(2)
  await takeTurn('Too', 'long')
  await takeTurn('Hi', 'Hello')
  expect(await kept()).toEqual(['Hi', 'Hello'])
  await refuse(1)
  expect(await shown()).toEqual(['Too', 'long?', 'long', 'Hi', 'Hello?', 'Hello'])
})

test('a turn that begins while two pages open the conversation keeps running', async () => {
  vi.spyOn(api, 'get').mockImplementationOnce(async () => {
    await records.upsertItem(id, asked('Quick'), { activeRun: true, updatedAt: 'now' })
    return api.get(id)
  })
  for (const record of await Promise.all([sync.open(id), sync.open(id)])) {
    expect(record).toMatchObject({ activeRun: true, items: [{ content: 'Quick' }] })
  }
})

test('after a crash during a turn, its items are shown as ended', async () => {
  await takeTurn('Hi', 'Hello')
  const question = {
    interactionId: 'q',
    sessionId: id,
    kind: 'ask_user',
    question: '?',
    allowCustomInput: true,
  }
  const left = [
    asked('And now?'),
    { id: 't', createdAt: '', role: 'tool', toolName: 'bash', summary: '正在执行', status: 'running' },
    { id: 'q', createdAt: '', updatedAt: '', role: 'interaction', status: 'pending', ...question },
    answered('I th', { streaming: true }),
  ] as HomeAgentTimelineItem[]
  for (const item of left) await records.upsertItem(id, item, { activeRun: true })

  const record = await sync.open(id)
  expect(record.activeRun).toBe(false)
  expect(record.items).toMatchObject([
    { content: 'Hi' },
    { content: 'Hello' },
    { content: 'And now?' },
    { role: 'tool', status: 'failed' },
    { role: 'interaction', status: 'cancelled' },
    { content: 'I th', presentation: 'intermediate' },
  ])
  expect(record.items.at(-1)).not.toHaveProperty('streaming')
  expect(await sync.open(id)).toEqual(record)
})
