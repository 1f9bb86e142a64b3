import type { Database } from 'better-sqlite3'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Page } from '#desktop/contract'
import type { RequestArguments, RequestKey } from '#shared/ipc/contract'
import type { Phrase, PhrasesSnapshot } from '#shared/phrases/records'
import { SnapshotEnvelopeDecoder } from '#shared/snapshot/decoder'
import type { SnapshotEnvelope } from '#shared/snapshot/envelope'
import { startTestBackend, TestUser } from '../../../platform/backend/testing/test-user'
import { waitUntil } from '../../../platform/virtual-desktop/wait-until'
import { TestInstallation } from '../account/testing/test-installation'
import { type DemoWorkspace, setDemoWorkspace } from '../base/demo-state'
import { mainState } from '../base/state'
import { openInMemoryDatabase } from '../database/connection'
import { PhrasesRepository } from '../database/phrases-repository'
import { phrasesFeature } from '.'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation
let db: Database
let feature: ReturnType<typeof phrasesFeature>
let ada: TestUser
let users = 0
const readTextReplacements = vi.fn()
let page: Page
/** The phrases that the main window has received. */
let shown: SnapshotEnvelopeDecoder<PhrasesSnapshot>

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  here = await TestInstallation.create(backend)
  mainState.mainWindow = here.desktop.windows.create({ width: 1, height: 1, page: { bridge: '' } })
  page = mainState.mainWindow.page
  shown = new SnapshotEnvelopeDecoder()
  vi.spyOn(page, 'send').mockImplementation((_, message) => shown.decode(message as SnapshotEnvelope))
  db = openInMemoryDatabase()
  feature = phrasesFeature({
    store: new PhrasesRepository(() => db),
    account: here.account,
    readTextReplacements,
  })
  here.events.signedOut.mockImplementation(end => feature.signedOut!(end))
  ada = await TestUser.register(backend, `ada${++users}@example.com`)
  await here.signIn(ada)
})
afterEach(async () => {
  setDemoWorkspace(null)
  await feature.stop?.()
  await backend.reset()
  await here.remove()
  db.close()
})

async function ask<Key extends RequestKey>(key: Key, ...args: RequestArguments<Key>) {
  const handler = feature.requests![key] as unknown as (...args: unknown[]) => PhrasesSnapshot
  return handler(page, ...args)
}
const told = () => shown.current!
const read = async () => shown.decode((await ask('phrasesGetState')) as never)!
const sync = () => ask('phrasesSync')
const textsOf = ({ phrases }: PhrasesSnapshot) => phrases.map(({ text }) => text)

/** The phrases that the back end has stored for a user. */
async function stored(user = ada): Promise<{ text: string }[]> {
  const { phrases } = (await user.call('GET', '/v1/phrases/changes?limit=200')).body
  return phrases.filter(({ deleted_at }: { deleted_at: string | null }) => !deleted_at)
}
const storedTexts = async (user?: TestUser) => (await stored(user)).map(({ text }) => text).sort()

/** Stores a changed phrase at the back end, as another device of the user would. */
async function changeElsewhere(change: { id: string; text: string } & Record<string, unknown>, user = ada) {
  const phrase = { group_id: null, shortcut: null, is_pinned: false, sort_order: 1, base_version: null }
  const times = { created_at: '2025', updated_at: '2025' }
  const operations = [{ op: 'put_phrase', ...phrase, ...times, ...change }]
  const { body } = await user.call('POST', '/v1/phrases/batch', { operations })
  expect(body.results[0].status).toBe(200)
}

/**
 * Synchronises, and calls `happens` just before the first request for the path is sent, or just after it was
 * answered.
 */
async function syncWhile(moment: 'request' | 'answer', path: string, happens: () => Promise<unknown>) {
  const { client } = here.account
  const send = client.request.bind(client)
  const request = vi.spyOn(client, 'request').mockImplementation(async (asked, options) => {
    if (!asked.startsWith(path)) return send(asked, options)
    request.mockRestore()
    if (moment === 'request') await happens()
    const response = await send(asked, options)
    if (moment === 'answer') await happens()
    return response
  })
  return sync()
}

test('edits reach the page at once, and the back end soon after', async () => {
  const requests = vi.spyOn(here.account.client, 'request')
  const { id: groupId } = (await ask('phrasesCreateGroup', 'Work')) as never as { id: string }
  await ask('phrasesCreate', { text: 'first', groupId })
  const answer = await ask('phrasesCreate', { text: 'second' })
  expect(answer).toMatchObject({
    phrases: [{ text: 'second' }, { text: 'first', groupId }],
    sync: { pendingCount: 3 },
  })
  expect(answer).toMatchObject(told())
  await waitUntil('they are synchronised', () => told().sync.lastSyncedAt)
  expect(told().sync).toMatchObject({ state: 'idle', pendingCount: 0 })
  expect(await storedTexts()).toEqual(['first', 'second'])
  expect(requests.mock.calls.map(([path]) => path)).toEqual([
    '/v1/phrases/changes?cursor=0&limit=100',
    '/v1/phrases/batch',
  ])
})

test('of two edits of a phrase the later one wins, on this computer and in the account', async () => {
  await ask('phrasesBatchCreate', { items: [{ text: 'a' }, { text: 'b' }, { text: 'c' }] })
  const [a, b, c] = (await sync()).phrases as [Phrase, Phrase, Phrase]
  await ask('phrasesUpdate', { id: a.id, text: 'a from here' })
  await ask('phrasesUpdate', { id: b.id, text: 'b from here' })
  await ask('phrasesDelete', [c.id])
  await changeElsewhere({ id: a.id, text: 'a from there', base_version: 1 })
  await changeElsewhere({ id: b.id, text: 'b from there', base_version: 1, updated_at: '2999' })
  await changeElsewhere({ id: c.id, text: 'c from there', base_version: 1 })
  await changeElsewhere({ id: 'new', text: 'new from there' })
  const merged = ['a from here', 'b from there', 'new from there']
  expect(textsOf(await sync()).sort()).toEqual(merged)
  expect(await storedTexts()).toEqual(merged)
})

describe('while an edit is being sent', () => {
  let id: string
  beforeEach(async () => {
    await ask('phrasesCreate', { text: 'old' })
    id = (await sync()).phrases[0]!.id
    await ask('phrasesUpdate', { id, text: 'edited' })
  })

  test('an earlier edit from another device only delays it', async () => {
    const theirs = { id, text: 'theirs', base_version: 1 }
    const { sync } = await syncWhile('request', `/v1/phrases/${id}`, () => changeElsewhere(theirs))
    expect(sync).toMatchObject({ state: 'idle', pendingCount: 0 })
    expect(await storedTexts()).toEqual(['edited'])
  })

  test('a second edit is kept and sent afterwards', async () => {
    const again = () => ask('phrasesUpdate', { id, text: 'edited again' })
    expect(await syncWhile('answer', `/v1/phrases/${id}`, again)).toMatchObject({
      phrases: [{ text: 'edited again' }],
      sync: { pendingCount: 1 },
    })
    await waitUntil('it is there', async () => (await storedTexts())[0] === 'edited again')
  })
})

test('when a group is deleted, its phrases stay on every device, without a group', async () => {
  const { id: groupId } = (await ask('phrasesCreateGroup', 'Work')) as never as { id: string }
  await ask('phrasesCreate', { text: 'kept', groupId })
  await sync()
  await ask('phrasesDeleteGroup', groupId)
  expect(await sync()).toMatchObject({ groups: [], phrases: [{ text: 'kept', groupId: null, version: 2 }] })
  expect(await stored()).toMatchObject([{ text: 'kept', group_id: null }])
})

describe('a failure', () => {
  test.each([
    ['a dead network', { cut: true }, { state: 'offline' }],
    [
      'a back end out of order',
      { status: 503 },
      { state: 'error', errorMessage: expect.stringMatching(/unavailable/) },
    ],
  ])('is shown, and a later attempt sends the edit: %s', async (_, fault, status) => {
    await ask('phrasesCreate', { text: 'mine' })
    await backend.fail({ path: '/v1/phrases', times: 1000, ...fault })
    expect((await sync()).sync).toMatchObject({ ...status, pendingCount: 1 })
    await backend.reset()
    await feature.online!()
    expect(told().sync).toMatchObject({ state: 'idle', errorMessage: null, pendingCount: 0 })
    expect(await storedTexts()).toEqual(['mine'])
  })

  test.each([
    ['the network', { cut: true }, 'offline'],
    ['the back end', { status: 503 }, 'error'],
  ])('of %s is followed by another attempt without a click', async (_, fault, state) => {
    await ask('phrasesCreate', { text: 'mine' })
    await backend.fail({ path: '/v1/phrases', ...fault })
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    expect((await sync()).sync.state).toBe(state)
    vi.advanceTimersByTime(60_000)
    vi.useRealTimers()
    await waitUntil('it is synchronised', () => told().sync.lastSyncedAt)
  })

  test('of the token refresh does not count as the end of the sign-in', async () => {
    await backend.fail({ path: '/v1/phrases', status: 401, code: 'invalid_token' })
    await backend.fail({ path: '/v1/auth/refresh', status: 503 })
    expect((await sync()).sync).toMatchObject({ state: 'error' })
  })

  test('of some edits does not stop the others, and deletions make room for new phrases', async () => {
    await ask('phrasesBatchCreate', { items: [{ text: 'a' }, { text: 'b' }] })
    const { phrases } = await sync()
    await backend.set({ phraseLimit: 2 })
    await ask('phrasesBatchCreate', { items: Array.from({ length: 200 }, () => ({ text: 'c' })) })
    await ask('phrasesDelete', [phrases[0]!.id])
    expect((await sync()).sync).toMatchObject({
      state: 'error',
      errorMessage: 'Your account holds no more phrases or groups',
      pendingCount: 200,
    })
    await sync()
    expect(await storedTexts()).toEqual(['b', 'c'])
  })
})

test('a phrase that is deleted after the answer to its creation was lost does not come back', async () => {
  await ask('phrasesBatchCreate', { items: [{ text: 'regretted' }, { text: 'kept' }] })
  await backend.fail({ path: '/v1/phrases/batch', cut: true })
  const { phrases } = await sync()
  expect(await storedTexts()).toEqual(['kept', 'regretted'])
  await ask('phrasesDelete', [phrases[0]!.id])
  expect(await sync()).toMatchObject({ phrases: [{ text: 'kept' }], sync: { pendingCount: 0 } })
  expect(await storedTexts()).toEqual(['kept'])
})

describe('a user who is signed out', () => {
  test('leaves no phrases on this computer, not even from an answer that arrives later', async () => {
    await changeElsewhere({ id: 'a', text: 'the secret of Ada' })
    const bob = await TestUser.register(backend, `bob${users}@example.com`)
    await changeElsewhere({ id: 'b', text: 'of Bob' }, bob)
    await syncWhile('answer', '/v1/phrases/changes', async () => {
      await ask('phrasesCreate', { text: 'unsent' })
      await here.ask('authLogout')
      expect(told()).toMatchObject({ phrases: [], sync: { state: 'idle', pendingCount: 0 } })
      await here.signIn(bob)
    })
    expect(textsOf(await sync())).toEqual(['of Bob'])
    await ada.enter('login')
    expect([await storedTexts(bob), await storedTexts()]).toEqual([['of Bob'], ['the secret of Ada']])
  })

  test('right after an edit still finds it in the account', async () => {
    here.events.signingOut.mockImplementation(() => feature.signingOut!())
    await ask('phrasesCreate', { text: 'the last words' })
    await here.ask('authLogout')
    expect(textsOf(await read())).toEqual([])
    await ada.enter('login')
    expect(await storedTexts()).toEqual(['the last words'])
  })

  describe('by another device', () => {
    beforeEach(async () => {
      await ask('phrasesCreate', { text: 'unsent' })
      const elsewhere = new TestUser(backend, ada.email, 'desktop')
      await elsewhere.enter('login')
      await elsewhere.call('POST', '/v1/me/devices/logout', { device_id: 'laptop' })
      await sync()
      expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
    })

    test('finds everything again, including the unsent edit', async () => {
      await ada.enter('login')
      await here.signIn(ada)
      expect(textsOf(await sync())).toEqual(['unsent'])
      expect(await storedTexts()).toEqual(['unsent'])
    })

    test('leaves nothing to the next user', async () => {
      const bob = await TestUser.register(backend, `bob${users}@example.com`)
      await here.signIn(bob)
      expect(textsOf(await sync())).toEqual([])
      expect(await storedTexts(bob)).toEqual([])
    })
  })
})

test('a new account that replaces a lost one gets all phrases, and none that was deleted', async () => {
  const { id: groupId } = (await ask('phrasesCreateGroup', 'Work')) as never as { id: string }
  await ask('phrasesBatchCreate', { items: [{ text: 'kept' }, { text: 'deleted' }], groupId })
  const { phrases } = await sync()
  const deleted = phrases.find(({ text }) => text === 'deleted')!
  await ask('phrasesDelete', [deleted.id])
  await sync()

  const now = await TestUser.register(backend, `new-${ada.email}`)
  // Another computer, which doesn't know that this phrase was deleted, has sent it to the new account first.
  await changeElsewhere({ id: deleted.id, text: 'deleted' }, now)
  await here.signIn(now)
  await feature.accountReplaced!(now.email)
  expect(await sync()).toMatchObject({ groups: [{ name: 'Work' }], phrases: [{ text: 'kept', groupId }] })
  expect(await storedTexts(now)).toEqual(['kept'])
})

describe('demo mode', () => {
  const enter = () => {
    const own = db
    db = openInMemoryDatabase()
    setDemoWorkspace({ locale: 'en' } as unknown as DemoWorkspace)
    return own
  }

  test('has nothing to synchronise', async () => {
    const own = enter()
    const request = vi.spyOn(here.account.client, 'request')
    await ask('phrasesCreate', { text: 'sample' })
    expect(await sync()).toMatchObject({
      phrases: [{ text: 'sample' }],
      sync: { state: 'idle', pendingCount: 0, lastSyncedAt: expect.any(String) },
    })
    expect(request).not.toHaveBeenCalled()
    own.close()
  })

  test('gets no phrases from a synchronisation that is still running', async () => {
    await changeElsewhere({ id: 'p', text: 'real' })
    let own: Database | undefined
    const snapshot = await syncWhile('answer', '/v1/phrases/changes', async () => {
      own = enter()
    })
    expect(snapshot).toMatchObject({ phrases: [], sync: { state: 'idle', lastSyncedAt: null } })
    own?.close()
  })

  test("delays the user's last edits until it ends", async () => {
    await ask('phrasesCreate', { text: 'mine' })
    const own = enter()
    await feature.demoModeChanged?.()
    expect(told().phrases).toEqual([])
    db.close()
    db = own
    setDemoWorkspace(null)
    await feature.demoModeChanged?.()
    await waitUntil('they are synchronised', () => told().sync.lastSyncedAt)
    expect(await storedTexts()).toEqual(['mine'])
  })
})

test('text replacements of the system become phrases', async () => {
  readTextReplacements.mockResolvedValueOnce([{ text: 'on my way', shortcut: 'omw' }])
  expect(await ask('phrasesImportSystem', null)).toMatchObject({
    imported: 1,
    snapshot: { phrases: [{ text: 'on my way', shortcut: 'omw' }] },
  })
  readTextReplacements.mockRejectedValueOnce(new Error('unsupported-platform'))
  await expect(ask('phrasesImportSystem', null)).rejects.toThrow('unsupported-platform')
})

test('without a database there are no phrases, and edits fail', async () => {
  feature = phrasesFeature({ store: null, account: here.account, readTextReplacements })
  expect([await read(), await sync()]).toMatchObject([{ phrases: [] }, { phrases: [] }])
  await expect(ask('phrasesCreate', { text: 'a' })).rejects.toThrow('phrases_store_unavailable')
  await expect(ask('phrasesTogglePin', 'x'.repeat(65))).rejects.toThrow('too_big')
})
