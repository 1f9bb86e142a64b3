import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestBackend, TestUser } from '../testing/test-user'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let user: TestUser
beforeAll(async () => {
  backend = await startTestBackend()
  user = await TestUser.register(backend, 'ann@example.com')
})
afterAll(() => backend.close())

const time = '2026-01-02T03:04:05.678Z'
const phrase = (id: string, base_version: number | null, more: object = {}) => ({
  op: 'put_phrase',
  id,
  group_id: null,
  text: `text of ${id}`,
  shortcut: null,
  is_pinned: false,
  sort_order: 1.5,
  created_at: time,
  updated_at: time,
  base_version,
  ...more,
})
const group = (id: string, base_version: number | null) => ({
  op: 'put_group',
  id,
  name: `group ${id}`,
  sort_order: 1,
  created_at: time,
  updated_at: time,
  base_version,
})
const batch = async (...operations: object[]) =>
  (await user.call('POST', '/v1/phrases/batch', { operations })).body.results
const changes = async (cursor: number, limit = 100) =>
  (await user.call('GET', `/v1/phrases/changes?cursor=${cursor}&limit=${limit}`)).body

test('devices exchange phrases through versions and a feed of changes', async () => {
  const [first, second, third] = await batch(
    group('g', null),
    phrase('p', null, { group_id: 'g' }),
    phrase('q', null),
  )
  expect(first).toMatchObject({
    index: 0,
    op: 'put_group',
    id: 'g',
    status: 200,
    group: { version: 1, seq: 1 },
  })
  expect(second).toMatchObject({
    status: 200,
    phrase: { text: 'text of p', group_id: 'g', deleted_at: null },
  })
  expect(third.phrase.seq).toBe(3)

  const page = await changes(0, 2)
  expect(page).toMatchObject({ groups: [{ id: 'g' }], phrases: [{ id: 'p' }], cursor: 2, has_more: true })
  expect(await changes(page.cursor)).toMatchObject({ phrases: [{ id: 'q' }], cursor: 3, has_more: false })

  const [stale, unknown, changed] = await batch(
    phrase('p', null),
    phrase('new', 4),
    phrase('q', 1, { text: 'new' }),
  )
  expect(stale).toMatchObject({ status: 409, error: { details: { phrase: { id: 'p', version: 1 } } } })
  expect(unknown.status).toBe(404)
  expect(changed.phrase).toMatchObject({ text: 'new', version: 2, seq: 4 })

  // The phrases of a deleted group stay, outside of any group.
  expect((await user.call('DELETE', '/v1/phrase-groups/g?base_version=1')).body.group).toMatchObject({
    name: '',
  })
  expect(await changes(4)).toMatchObject({
    phrases: [{ id: 'p', group_id: null, version: 2 }],
    groups: [{ id: 'g', deleted_at: expect.any(String) }],
  })
})

test('an operation beyond the limit of phrases is refused without failing the whole batch', async () => {
  const kept = (await changes(0)).phrases.length
  await backend.set({ phraseLimit: kept + 1 })
  const results = await batch(phrase('r', null), phrase('s', null), phrase('r', 1))
  expect(results.map((result: { status: number }) => result.status)).toEqual([200, 403, 200])
  expect(results[1].error.code).toBe('phrases_limit_reached')
  await backend.reset()
})

test('the dictionary is stored as it was sent, unless it is too large', async () => {
  expect((await user.call('GET', '/v1/me/dictionary')).body).toEqual({ entries: [] })
  await user.call('PUT', '/v1/me/dictionary', { entries: ['Nuvra', '张三'] })
  expect((await user.call('GET', '/v1/me/dictionary')).body).toEqual({ entries: ['Nuvra', '张三'] })
  const endless = { entries: ['x'.repeat(5_000_000)] }
  expect((await user.call('PUT', '/v1/me/dictionary', endless)).body.error.code).toBe('body_too_large')
})

test('scenes have names in the requested language, are sent only when they have changed, and one can be chosen', async () => {
  expect((await user.call('GET', '/v1/asr/scenes')).status).toBe(404)
  await backend.set({ offersScenes: true })
  const read = (more: Record<string, string>) => user.call('GET', '/v1/asr/scenes', undefined, more)
  const english = await read({ 'accept-language': 'en' })
  expect(english.body.scenes[0]).toMatchObject({ id: 'general', name: 'General' })
  const etag = english.headers.get('etag') ?? ''
  expect((await read({ 'accept-language': 'en', 'if-none-match': etag })).status).toBe(304)
  expect((await read({ 'accept-language': 'zh-Hans', 'if-none-match': etag })).body.scenes[0].name).toBe(
    '通用',
  )

  const choose = (active_scene_id: string) => user.call('PATCH', '/v1/me/asr-scenes', { active_scene_id })
  expect((await choose('law')).body).toMatchObject({ active_scene_id: 'law', max_favorites: 5 })
  expect((await choose('gone')).body.error.code).toBe('asr_scene_not_found')
})
