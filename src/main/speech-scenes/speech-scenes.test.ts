import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { UserSettings } from '#shared/settings/schema'
import { startTestBackend, TestUser } from '../../../platform/backend/testing/test-user'
import { TestInstallation } from '../account/testing/test-installation'
import type { Feature } from '../base/feature'
import { createSettingsWriter, type SettingsWriter } from '../settings/apply'
import { SettingsStore } from '../settings/settings-store'
import { speechScenesFeature } from '.'
import { parseSceneCatalog } from './parse-scene-catalog'
import { sceneSelectionPatch } from './scene-selection'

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
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await backend.set({ offersScenes: true })
  here = await TestInstallation.create(backend)
  here.events.signedOut.mockImplementation(end => feature.signedOut!(end))
  settings = new SettingsStore({ folder: here.folder, platform: 'linux', locale: () => 'en' })
  writer = createSettingsWriter({
    ...here.desktop,
    settings,
    settingsChanged: async change => feature.settingsChanged!(change),
    languageChanged: async () => {},
  })
  feature = speechScenesFeature({ userDataFolder: here.folder, settings, account: here.account })
  ada = await TestUser.register(backend, `ada${++users}@example.com`)
  await here.signIn(ada)
})
afterEach(async () => {
  vi.restoreAllMocks()
  await feature.stop!()
  await backend.reset()
  await here.remove()
})

const reconcile = () => feature.accountRefreshed!()
const loadCatalog = () => feature.requests!.getAsrSceneCatalog!(null as never)
const selected = async () => (await settings.read()).asrSceneId
const choose = (asrSceneId: string | null, more: Partial<UserSettings> = {}) =>
  writer.applySettings(stored => ({ ...stored, ...more, asrSceneId }))
const choiceOf = async (user: TestUser) => (await user.call('GET', '/v1/me/asr-scenes')).body
const chooseElsewhere = (user: TestUser, active_scene_id: string) =>
  user.call('PATCH', '/v1/me/asr-scenes', { active_scene_id })

test('the catalogue comes in the language of the interface, and from the cache while the back end fails', async () => {
  expect(await loadCatalog()).toMatchObject({ scenes: [{ id: 'general', name: 'General' }, {}, {}, {}] })
  await choose(null, { uiLanguage: 'zh' })
  await backend.fail({ path: '/v1/asr/scenes', status: 500 })
  expect(await loadCatalog()).toMatchObject({ scenes: [{ name: 'General' }, {}, {}, {}] })
  expect(await loadCatalog()).toMatchObject({ scenes: [{ name: '通用' }, {}, {}, {}] })
  // The back end now answers 304 without a body, so the catalogue comes from the cache.
  expect(await loadCatalog()).toMatchObject({ scenes: [{ name: '通用' }, {}, {}, {}] })
  await backend.set({ offersScenes: false })
  expect(await loadCatalog()).toBeNull()
  await backend.fail({ path: '/v1/asr/scenes', status: 500 })
  expect(await loadCatalog()).toBeNull()
})

test('a scene chosen on this computer is stored in the account, and a computer without a choice takes it over', async () => {
  await choose('law')
  await vi.waitFor(async () =>
    expect(await choiceOf(ada)).toMatchObject({ active_scene_id: 'law', favorite_scene_ids: ['law'] }),
  )
  await settings.update(stored => ({ ...stored, asrSceneId: null }))
  await reconcile()
  expect(await selected()).toBe('law')
})

test('a chosen scene that is no longer offered is reset', async () => {
  await settings.update(stored => ({ ...stored, asrSceneId: 'law' }))
  await backend.set({ withdrawnScenes: ['law', 'medicine'] })
  await reconcile()
  expect(await selected()).toBeNull()
  await choose('medicine')
  await vi.waitFor(async () => expect(await selected()).toBeNull())
})

test('a scene that is chosen while the back end refuses another one stays chosen', async () => {
  await backend.set({ withdrawnScenes: ['law'] })
  await backend.fail({ path: '/v1/asr/scenes', delayMs: 300 })
  await choose('law')
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('not_found')))
  await choose('software')
  await vi.waitFor(async () => expect(await choiceOf(ada)).toMatchObject({ active_scene_id: 'software' }))
  expect(await selected()).toBe('software')
})

test('the next user gets their own scene', async () => {
  const bob = await TestUser.register(backend, `bob${users}@example.com`)
  await chooseElsewhere(bob, 'medicine')
  await chooseElsewhere(ada, 'law')
  await reconcile()
  expect(await selected()).toBe('law')
  await here.ask('authLogout')
  expect(await selected()).toBeNull()
  await here.signIn(bob)
  await reconcile()
  expect(await selected()).toBe('medicine')
})

test.each([
  ['is the active one', 'law', { active_scene_id: 'law' }, null],
  ['is the default one', 'general', {}, { active_scene_id: 'general' }],
  ['is a favourite', 'law', { favorite_scene_ids: ['law'] }, { active_scene_id: 'law' }],
  ['has room', 'law', {}, { favorite_scene_ids: ['a', 'law'], active_scene_id: 'law' }],
  ['has no room', 'law', { max_favorites: 1 }, null],
])('the change sent to the account for a scene that %s', (_, scene, more, patch) => {
  const preferences = { active_scene_id: 'other', favorite_scene_ids: ['a'], max_favorites: 5, ...more }
  expect(sceneSelectionPatch(scene, preferences, 'general')).toEqual(patch)
})

test('invalid entries of a catalogue are left out, and missing values are replaced by defaults', () => {
  expect(parseSceneCatalog({ scenes: {} })).toBeNull()
  const body = {
    enabled: 1,
    max_favorites: -1,
    categories: [{ id: 'b', order: 2 }, { id: 'a', order: 1, name: 'A' }, { id: '' }, { id: 'c', order: 1 }],
    scenes: [
      { id: 'Big' },
      { id: 'with-hyphen' },
      { id: 'x' },
      { id: 'law' },
      { id: 'law', name: 'again' },
      7,
    ],
  }
  expect(parseSceneCatalog(body)).toEqual({
    enabled: false,
    defaultSceneId: 'general',
    maxFavorites: 5,
    categories: [
      { id: 'a', order: 1, name: 'A' },
      { id: 'c', order: 1, name: 'c' },
      { id: 'b', order: 2, name: 'b' },
    ],
    scenes: [{ id: 'law', name: 'law', category: null, description: '', keywords: [] }],
  })
})
