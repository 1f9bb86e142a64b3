import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestUser } from '../platform/backend/testing/test-user'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
/** The same user, signed in on another device. */
let phone: TestUser

beforeAll(async () => {
  user = await DictatingUser.start()
  phone = new TestUser(user.backend, 'ada@example.com', 'phone')
  await phone.enter('login')
  await click('Settings')
  await user.page.locator('#settings-tab-account').click()
})
afterAll(() => user.leave())

const click = (name: string) => user.page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
const profile = async () => (await phone.call('GET', '/v1/me/profile')).body
const shows = (text: string) => user.page.locator(`[role=tabpanel] ::-p-text(${text})`).wait()

test('Enter saves an edited nickname, and Escape discards the change', async () => {
  await click('Edit')
  await user.page.keyboard.type('Ada L.')
  await user.page.keyboard.press('Enter')
  await shows('Ada L.')
  expect(await profile()).toMatchObject({ display_name: 'Ada L.' })

  await user.page.keyboard.press('Enter')
  await user.page.keyboard.type('Eve')
  await user.page.keyboard.press('Escape')
  await shows('Ada L.')
  expect(await profile()).toMatchObject({ display_name: 'Ada L.' })
})

test('a device that was signed out from another one learns so at its next request', async () => {
  await click('Sign out device')
  await user.page.locator('[role=dialog]').wait()
  await user.page.keyboard.press('Enter')
  await waitUntil(
    'only this device is left',
    async () => (await user.page.$$eval('.device-icon', icons => icons.length)) === 1,
  )
  expect((await phone.call('GET', '/v1/me/profile')).body).toMatchObject({
    error: { code: 'device_revoked' },
  })
})

test('signing out first explains that the notes stay, and can be cancelled', async () => {
  await click('Sign out')
  await user.page.locator('[role=dialog] ::-p-text(Your notes and your history stay)').wait()
  await user.page.keyboard.press('Escape')
  expect((await user.snapshot()).auth.status).toBe('authenticated')
})

test('a sign-out from another device is reported, and the history keeps the running dictation', async () => {
  await phone.enter('login')
  await user.editor.focus()
  await user.beginToSpeak('we meet at three')
  const { devices } = (await phone.call('GET', '/v1/me/devices')).body
  const here = devices.find((device: { is_current: boolean }) => !device.is_current)
  await phone.call('POST', '/v1/me/devices/logout', { device_id: here.device_id })
  await user.finish()
  await user.page.locator('[role=dialog] ::-p-text(You have signed in elsewhere)').wait()
  const { auth, history } = await user.snapshot()
  expect(auth.status).toBe('unauthenticated')
  expect(history[0]).toMatchObject({ rawText: 'we meet at three', hasAudio: true })
})
