import { readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newDictionaryEntry } from '#shared/dictionary/import'
import { startTestBackend, TestUser } from '../../../platform/backend/testing/test-user'
import { TestInstallation } from '../account/testing/test-installation'
import type { Feature } from '../base/feature'
import { createSettingsWriter, type SettingsWriter } from '../settings/apply'
import { SettingsStore } from '../settings/settings-store'
import { dictionaryFeature } from '.'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation
let settings: SettingsStore
let writer: SettingsWriter
let feature: Feature
let ada: TestUser
let users = 0

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  here = await TestInstallation.create(backend)
  here.events.signedOut.mockImplementation(end => feature.signedOut!(end))
  start()
  ada = await TestUser.register(backend, `ada${++users}@example.com`)
  await here.signIn(ada)
})
afterEach(async () => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  await feature.stop!()
  await backend.reset()
  await here.remove()
})

function start() {
  void feature?.stop?.()
  settings = new SettingsStore({ folder: here.folder, platform: 'linux', locale: () => 'en' })
  writer = createSettingsWriter({
    ...here.desktop,
    settings,
    settingsChanged: async change => feature.settingsChanged!(change),
    languageChanged: async () => {},
  })
  feature = dictionaryFeature({
    userDataFolder: here.folder,
    dialogs: here.desktop.dialogs,
    settings,
    settingsWriter: writer,
    account: here.account,
  })
}

const synchronise = () => feature.accountRefreshed!()
const terms = async () => (await settings.read()).dictionary.map(({ canonical }) => canonical)
const termsOf = async (user: TestUser) => (await user.call('GET', '/v1/me/dictionary')).body.entries
const store = (user: TestUser, ...entries: string[]) => user.call('PUT', '/v1/me/dictionary', { entries })
const edit = (...words: string[]) =>
  writer.applySettings(stored => ({
    ...stored,
    dictionary: words.map(
      word => stored.dictionary.find(({ canonical }) => canonical === word) ?? newDictionaryEntry(word),
    ),
  }))

test('the terms of the computer and the account are merged, and an edit is sent by itself', async () => {
  await store(ada, 'Nuvra')
  await edit('张三')
  await vi.waitFor(async () => expect(await terms()).toEqual(['张三', 'Nuvra']))
  expect(await termsOf(ada)).toEqual(['Nuvra', '张三'])
  await edit('PostgreSQL', '张三')
  await vi.waitFor(async () => expect(await termsOf(ada)).toEqual(['张三', 'PostgreSQL']))
  expect(await terms()).toEqual(['PostgreSQL', '张三'])
})

test('a dictionary that the user has emptied without a network is still empty after a restart', async () => {
  await edit('one', 'two')
  await synchronise()
  await backend.fail({ path: '/v1/me/dictionary', cut: true, times: 100 })
  await edit()
  await synchronise()
  await backend.reset()
  start()
  await synchronise()
  expect([await terms(), await termsOf(ada)]).toEqual([[], []])
})

test('terms that were lost with damaged settings come back, and can be deleted after that', async () => {
  await edit('one', 'two')
  await synchronise()
  await feature.flush!()
  await writeFile(path.join(here.folder, 'settings.json'), '{')
  start()
  await synchronise()
  expect(await terms()).toEqual(['one', 'two'])
  await edit('two')
  await synchronise()
  expect([await terms(), await termsOf(ada)]).toEqual([['two'], ['two']])
})

test('an edit made during a synchronisation is kept and sent afterwards', async () => {
  await edit('one')
  await synchronise()
  await store(ada, 'one', 'elsewhere')
  await backend.fail({ path: '/v1/me/dictionary', delayMs: 300 })
  const running = synchronise()
  await edit('one', 'meanwhile')
  await running
  await vi.waitFor(async () => expect(await termsOf(ada)).toEqual(['one', 'elsewhere', 'meanwhile']))
  expect(await terms()).toEqual(['one', 'meanwhile', 'elsewhere'])
})

test('computers that replace the terms at the same moment lose none', async () => {
  await edit('old', 'one')
  await synchronise()
  const { client } = here.account
  const send = client.request.bind(client)
  vi.spyOn(client, 'request').mockImplementation(async (path, request) => {
    const answer = await send(path, request)
    // Simulate another computer, which has read the terms before this change and now overwrites them.
    if (request?.method === 'PUT') {
      vi.mocked(client.request).mockRestore()
      await store(ada, 'old', 'one', 'elsewhere')
    }
    return answer
  })
  await edit('one', 'here')
  await synchronise()
  // The next synchronisation notices that the change was overwritten, and repeats it.
  await synchronise()
  expect([await terms(), await termsOf(ada)]).toEqual([
    ['one', 'here', 'elsewhere'],
    ['one', 'elsewhere', 'here'],
  ])
})

test('the focus starts a synchronisation only 30 seconds after the last one, or when that one failed', async () => {
  const focus = () => feature.online!()
  await synchronise()
  await store(ada, 'one')
  await focus()
  expect(await terms()).toEqual([])
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30_000 })
  await focus()
  expect(await terms()).toEqual(['one'])

  await store(ada, 'two')
  await backend.fail({ path: '/v1/me/dictionary', status: 500 })
  await synchronise()
  await focus()
  expect(await terms()).toEqual(['two'])

  await store(ada, 'three')
  vi.setSystemTime(Date.now() - 3_600_000)
  await focus()
  expect(await terms()).toEqual(['three'])
})

test('a term that could not be sent is sent later by itself', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await backend.fail({ path: '/v1/me/dictionary', cut: true, times: 2 })
  await edit('one')
  await synchronise()
  expect(await feature.hasUnsentEdits!()).toBe(true)
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await vi.waitFor(async () => expect(await termsOf(ada)).toEqual(['one']))
  await vi.waitFor(async () => expect(await feature.hasUnsentEdits!()).toBe(false))
})

test('after a sign-out during a synchronisation the next user gets no terms, and the first one finds theirs again', async () => {
  const bob = await TestUser.register(backend, `bob${users}@example.com`)
  await store(bob, 'of Bob')
  await edit('secret')
  await synchronise()
  await backend.fail({ path: '/v1/me/dictionary', delayMs: 60_000 })
  const sent = vi.spyOn(globalThis, 'fetch')
  await edit('secret', 'unsent')
  await vi.waitFor(() => expect(sent).toHaveBeenCalled())
  await here.ask('authLogout')
  expect(await terms()).toEqual([])
  expect(await readFile(path.join(here.folder, 'dictionary-sync-baseline.json'), 'utf8')).not.toContain(
    'secret',
  )
  await here.signIn(bob)
  await synchronise()
  expect([await terms(), await termsOf(bob)]).toEqual([['of Bob'], ['of Bob']])
  await here.ask('authLogout')
  // Ada has to sign in again, since the sign-out has revoked her tokens.
  await ada.enter('login')
  await here.signIn(ada)
  await synchronise()
  expect([await terms(), await termsOf(ada)]).toEqual([['secret'], ['secret']])
})

test('the next user can add a term while theirs are still being fetched', async () => {
  const bob = await TestUser.register(backend, `bob${users}@example.com`)
  await edit('secret')
  await synchronise()
  await here.ask('authLogout')
  await here.signIn(bob)
  const synchronised = synchronise()
  await edit('of Bob')
  await synchronised
  await vi.waitFor(async () => expect(await termsOf(bob)).toEqual(['of Bob']))
  expect(await terms()).toEqual(['of Bob'])
})

test('an unsent edit is still there after the back end has ended the sign-in', async () => {
  await edit('one')
  await synchronise()
  await backend.fail({ path: '/v1/me/dictionary', cut: true })
  await edit('one', 'unsent')
  await synchronise()
  await backend.fail({ path: '/v1/auth/refresh', status: 401, code: 'refresh_revoked' })
  await expect(here.account.refresher.refreshAccessToken()).rejects.toMatchObject({ kind: 'rejected' })
  await ada.enter('login')
  await here.signIn(ada)
  await synchronise()
  expect([await terms(), await termsOf(ada)]).toEqual([
    ['one', 'unsent'],
    ['one', 'unsent'],
  ])
})

test('a new account that replaces a lost one gets all terms', async () => {
  await edit('one', 'two')
  await synchronise()
  await here.signIn(await TestUser.register(backend, `new-${ada.email}`))
  await feature.accountReplaced!(`new-${ada.email}`)
  await synchronise()
  expect(await terms()).toEqual(['one', 'two'])
  await edit('two')
  await synchronise()
  expect(await terms()).toEqual(['two'])
})

test('terms that are still here after a crash are not taken for those of the next user', async () => {
  const bob = await TestUser.register(backend, `bob${users}@example.com`)
  await backend.fail({ path: '/v1/me/dictionary', cut: true, times: 2 })
  await edit('secret')
  await synchronise()
  start()
  await here.signIn(bob)
  // The synchronisation deletes Ada's terms before it requests Bob's, so they are gone even if that fails.
  await synchronise()
  expect(await terms()).toEqual([])
  await edit('of Bob')
  await vi.waitFor(async () => expect(await termsOf(bob)).toEqual(['of Bob']))
  expect(await termsOf(ada)).toEqual([])
})

test.each([
  ['a list', Buffer.from('张三\n'), { cancelled: false, text: '张三\n', fileName: 'words.txt' }],
  ['one of 2 MiB', Buffer.alloc(2 * 1024 * 1024, 'x'), { fileName: 'words.txt' }],
  ['a larger one', Buffer.alloc(2 * 1024 * 1024 + 1, 'x'), 'file-too-large'],
  ['one in GBK', Buffer.from('d5c5c8fd0a', 'hex'), 'UTF-8'],
])('a picked file is read or refused: %s', async (_, bytes, result) => {
  const file = path.join(here.folder, 'words.txt')
  await writeFile(file, bytes)
  here.desktop.answers.open = [file]
  const answer = (async () => feature.requests!.importDictionaryFile!(null as never))()
  if (typeof result === 'string') await expect(answer).rejects.toThrow(result)
  else expect(await answer).toMatchObject(result)
})
