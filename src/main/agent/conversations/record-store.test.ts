import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type HomeAgentTimelineItem, homeAgentConversationRecordSchema } from '#shared/agent/records'
import { ConversationRecordStore } from './record-store'

let folder: string
let store: ConversationRecordStore
beforeEach(async () => {
  folder = path.join(await mkdtemp(path.join(tmpdir(), 'record-store-')), 'conversations')
  store = new ConversationRecordStore(folder)
})
afterEach(() => rm(path.dirname(folder), { recursive: true }))

const said = (id: string, content = id): HomeAgentTimelineItem => ({
  id,
  role: 'user',
  content,
  createdAt: '',
})
const contents = (record: { items: HomeAgentTimelineItem[] } | null) =>
  record?.items.map(item => 'content' in item && item.content)

test('changes of one conversation all land, in their order; an item that is there keeps its place', async () => {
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

test('any id has a file in the folder; without one there is nothing to patch or delete', async () => {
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

test('the newest records come first, without the damaged ones, which the next item replaces', async () => {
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

test('a record that can’t be read for the moment is not written over', async () => {
  await mkdir(store.file('busy'), { recursive: true })
  expect(await store.read('busy')).toBeNull()
  await expect(store.upsertItem('busy', said('a'))).rejects.toThrow('EISDIR')
  expect(await readdir(folder)).toEqual(['busy.json'])
})
