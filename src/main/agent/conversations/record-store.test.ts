import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type HomeAgentTimelineItem, homeAgentConversationRecordSchema } from '#shared/agent/records'
import { ConversationRecordStore, withItem } from './record-store'

let folder: string
let store: ConversationRecordStore
beforeEach(async () => {
  folder = path.join(await mkdtemp(path.join(tmpdir(), 'record-store-')), 'conversations')
  store = new ConversationRecordStore(folder)
})
afterEach(async () => {
  vi.restoreAllMocks()
  await store.flush()
  await rm(path.dirname(folder), { recursive: true })
})

const said = (id: string, content = id): HomeAgentTimelineItem => ({
  id,
  role: 'user',
  content,
  createdAt: '',
})
const contents = (record: { items: HomeAgentTimelineItem[] } | null) =>
  record?.items.map(item => 'content' in item && item.content)

test('simultaneous changes of a record are all stored in order, and a changed item keeps its position', async () => {
  await Promise.all([
    store.upsertItem('c', said('a'), { title: 'Trip', updatedAt: '2026' }),
    store.upsertItem('c', said('b')),
    store.upsertItem('c', said('a', 'again'), { activeRun: true, title: undefined }),
    store.patchRecord('c', { lastServerSeq: 2 }),
  ])
  const record = await store.read('c')
  expect(contents(record)).toEqual(['again', 'b'])
  expect(record).toMatchObject({ title: 'Trip', updatedAt: '2026', activeRun: true, lastServerSeq: 2 })
})

test('any conversation id gets a file inside the folder, and a missing record can’t be changed or deleted', async () => {
  expect(await store.list()).toEqual([])
  expect(await store.patchRecord('../c', { title: 'x' })).toBeNull()
  expect(await store.delete('../c')).toBe(false)
  await store.upsertItem('../c', said('a'))
  expect(await readdir(folder)).toEqual(['..%2Fc.json'])
  await writeFile(`${store.file('../c')}.tmp`, 'what was being written when the process was killed')
  expect(await store.delete('../c')).toBe(true)
  expect(await readdir(folder)).toEqual([])
  expect(await store.read('../c')).toBeNull()
})

test('the list begins with the newest record and leaves out damaged ones, which the next item replaces', async () => {
  for (const [conversationId, updatedAt] of [
    ['old', '2025'],
    ['new', '2026'],
  ]) {
    await store.write(homeAgentConversationRecordSchema.parse({ conversationId, updatedAt }))
  }
  await writeFile(store.file('damaged'), '{')
  expect((await store.list()).map(({ conversationId }) => conversationId)).toEqual(['new', 'old'])
  expect(contents(await store.upsertItem('damaged', said('a')))).toEqual(['a'])
})

test('a record that can’t be read at the moment is not overwritten', async () => {
  await mkdir(store.file('busy'), { recursive: true })
  expect(await store.read('busy')).toBeNull()
  await expect(store.upsertItem('busy', said('a'))).rejects.toThrow('EISDIR')
  expect(await readdir(folder)).toEqual(['busy.json'])
})

/** Adds an item to a conversation without writing the file at once, like a running turn. */
const step = (conversationId: string, content: string) =>
  store.changeInMemory(conversationId, stored => withItem(stored, conversationId, said(content)))

test('the steps of a running turn can be read at once and are written to the file a second later', async () => {
  const told: unknown[] = []
  store.tellChanges(record => told.push(contents(record)))
  await store.upsertItem('c', said('Go'))
  const before = await readFile(store.file('c'), 'utf8')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // More conversations than the store caches, and more items than it converts to JSON at once.
  const others = ['d', 'e', 'f'].map(id => step(id, 'elsewhere'))
  const steps = Array.from({ length: 120 }, (_, index) => `step ${index}`)
  await Promise.all([...others, ...steps.map(content => step('c', content))])
  expect(contents(await store.read('c'))).toEqual(['Go', ...steps])
  expect(told).toContainEqual(['Go', ...steps])
  expect(await readFile(store.file('c'), 'utf8')).toBe(before)
  vi.advanceTimersByTime(1_000)
  vi.useRealTimers()
  await vi.waitFor(async () => expect(await readFile(store.file('c'), 'utf8')).not.toBe(before))
  const written = JSON.stringify(await store.read('c'), null, 2)
  expect(JSON.parse(await readFile(store.file('c'), 'utf8'))).toEqual(JSON.parse(written))
  const readAgain = async () => contents(await new ConversationRecordStore(folder).read('d'))
  await vi.waitFor(async () => expect(await readAgain()).toEqual(['elsewhere']))
})

test('changes that don’t fit on a full disk stay in memory and are written when there is space again', async () => {
  const failures = vi.spyOn(console, 'error').mockReturnValue()
  const obstacle = `${store.file('c')}.tmp`
  await mkdir(obstacle, { recursive: true })
  await step('c', 'a')
  await store.flush()
  expect(failures).toHaveBeenCalledOnce()
  await expect(store.upsertItem('c', said('b'))).rejects.toThrow('EISDIR')
  expect(contents(await store.read('c'))).toEqual(['a'])
  await rm(obstacle, { recursive: true })
  await store.flush()
  expect(contents(await new ConversationRecordStore(folder).read('c'))).toEqual(['a'])
})
