import path from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PASSWORD, TestUser } from '../platform/backend/testing/test-user'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

const ADA = 'ada@example.com'
const BOB = 'bob@example.com'

let laptop: DictatingUser
/** Another computer of the same user. */
let tower: RunningApplication | undefined
let towerPage: Page

beforeAll(async () => {
  laptop = await DictatingUser.start()
  await TestUser.register(laptop.backend, BOB, 'phone')
  await laptop.backend.set({ offersScenes: true })
})
afterAll(async () => {
  await tower?.quit()
  await laptop.leave()
})

async function startTower() {
  tower = await RunningApplication.start(laptop.desktop, {
    userData: path.join(laptop.desktop.folder, 'tower'),
    environment: { NUV_BACKEND_PORT: String(laptop.backend.port) },
  })
  towerPage = await tower.page()
}

const signIn = (page: Page, email: string) =>
  page.evaluate(request => nuv.authLogin(request), { email, password: PASSWORD })

const settingsOf = (page: Page) => page.evaluate(async () => (await nuv.getSnapshot()).settings)

/** Saves a list of words as the dictionary, as the dictionary page does. */
const write = (page: Page, words: string[]) =>
  page.evaluate(async words => {
    const { settings } = await nuv.getSnapshot()
    const now = new Date().toISOString()
    const dictionary = words.map(canonical => ({
      alias: null,
      canonical,
      enabled: true,
      source: 'manual' as const,
      createdAt: now,
      updatedAt: now,
      hitCount: 0,
    }))
    await nuv.saveSettings({ ...settings, dictionary }, settings)
  }, words)

const showsTerms = (page: Page, words: string[]) =>
  expect
    .poll(async () => (await settingsOf(page)).dictionary.map(({ canonical }) => canonical).sort())
    .toEqual(words)

async function accountShows(email: string, path: string, expected: object) {
  const user = new TestUser(laptop.backend, email, 'phone')
  await user.enter('login')
  await expect.poll(async () => (await user.call('GET', path)).body).toMatchObject(expected)
}

const accountHas = (email: string, entries: string[]) => accountShows(email, '/v1/me/dictionary', { entries })

test('a dictionary term is used in dictations, and appears on the user’s other computer', async () => {
  await write(laptop.page, ['NuvraPad'])
  await accountHas(ADA, ['NuvraPad'])
  await laptop.editor.focus()
  await laptop.beginToSpeak('we like the nuvrapad')
  await laptop.finish()
  await laptop.editor.waitForText('We like the NuvraPad.')
  // Start the other computer only now, since its window takes the focus.
  await startTower()
  await signIn(towerPage, ADA)
  await showsTerms(towerPage, ['NuvraPad'])
})

test('a dictionary that was emptied without a network is empty on all computers later', async () => {
  await laptop.backend.fail({ path: '/v1/me/dictionary', cut: true, times: 1_000 })
  await write(towerPage, [])
  await tower?.quit()
  await laptop.backend.reset()
  await laptop.backend.set({ offersScenes: true })
  await startTower()
  await accountHas(ADA, [])
  await showsTerms(towerPage, [])
})

test('another user of the same computer finds only their own dictionary terms and scene', async () => {
  await write(towerPage, ['the secret of Ada'])
  await accountHas(ADA, ['the secret of Ada'])
  await towerPage.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    await nuv.saveSettings({ ...settings, asrSceneId: 'law' }, settings)
  })
  await accountShows(ADA, '/v1/me/asr-scenes', { active_scene_id: 'law' })
  await laptop.backend.fail({ path: '/v1/me/dictionary', cut: true, times: 1_000 })
  await write(towerPage, ['the secret of Ada', 'unsent'])
  const leaving = towerPage.evaluate(() => nuv.authLogout())
  await waitUntil(
    'the user is asked whether to lose a term',
    async () => (await laptop.desktop.focusedWindow()).title === 'Sign out',
  )
  await laptop.desktop.press('Tab', 'Return')
  await leaving
  await laptop.backend.reset()
  await laptop.backend.set({ offersScenes: true })
  await signIn(towerPage, BOB)
  await write(towerPage, ['of Bob'])
  await accountHas(BOB, ['of Bob'])
  expect(await settingsOf(towerPage)).toMatchObject({
    asrSceneId: null,
    dictionary: [{ canonical: 'of Bob' }],
  })

  await towerPage.evaluate(() => nuv.authLogout())
  await signIn(towerPage, ADA)
  await showsTerms(towerPage, ['the secret of Ada'])
  await waitUntil('her scene is back', async () => (await settingsOf(towerPage)).asrSceneId === 'law')
})
