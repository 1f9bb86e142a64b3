import { mkdir, readFile, rename, rm, rmdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { authStateSchema } from '#shared/account/records'
import type { DictationStats } from '#shared/statistics/records'
import { call, PASSWORD, startTestBackend, TestUser } from '../../../platform/backend/testing/test-user'
import { setDemoWorkspace } from '../base/demo-state'
import { mainState } from '../base/state'
import { TestInstallation } from './testing/test-installation'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation
let email: string
let users = 0

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  email = `user${++users}@example.com`
  here = await TestInstallation.create(backend)
})
afterEach(async () => {
  await backend.reset()
  await here.remove()
})

const register = (address = email) => here.ask('authRegister', { email: address, password: PASSWORD })

const expired = { accessTokenSeconds: 0 }

describe('signing in', () => {
  test('opens the account, fills the profile and tells the other features', async () => {
    expect(await register(` ${email} `)).toEqual({ ok: true, status: 'authenticated', email })
    expect(await here.authState()).toMatchObject({
      status: 'authenticated',
      email,
      profile: { email, emailVerified: true },
      profileHydrated: true,
    })
    expect(here.events.signedIn).toHaveBeenCalledTimes(1)
    expect(here.events.accountRefreshed).toHaveBeenCalledTimes(1)
    expect(here.host.broadcastSnapshot).toHaveBeenCalled()
  })

  test('is possible only after a new address has been verified', async () => {
    await backend.set({ verification: 'by-mail' })
    expect(await register()).toEqual({ ok: true, status: 'pending_email_verification', email })
    expect(await here.authState()).toMatchObject({ status: 'pending_email_verification', email })

    await here.ask('authClearPending')
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated', email: null })
    expect(await here.ask('authLogin', { email, password: PASSWORD })).toMatchObject({
      code: 'email_not_verified',
    })
    expect(await here.authState()).toMatchObject({ status: 'pending_email_verification', email })

    await call(backend, 'POST', '/__test/verify', { email })
    expect(await here.ask('authLogin', { email, password: PASSWORD })).toMatchObject({ ok: true })
    expect(await here.authState()).toMatchObject({ status: 'authenticated' })
  })

  test.each([
    ['an address without a full stop', { email: 'a@b', password: PASSWORD }, 'validation_error:email'],
    ['two at signs', { email: 'a@b@c.de', password: PASSWORD }, 'validation_error:email'],
    ['a short password', { email: 'a@b.de', password: '1234567' }, 'validation_error:password'],
    ['a wrong password', { email: 'a@b.de', password: '12345678' }, 'invalid_credentials'],
  ])('refuses %s', async (_, credentials, code) => {
    expect(await here.ask('authLogin', credentials)).toMatchObject({ ok: false, code })
  })

  test('reports a network error when the connection is cut', async () => {
    await backend.fail({ path: '/v1/auth/login', cut: true })
    expect(await here.ask('authLogin', { email, password: PASSWORD })).toEqual({
      ok: false,
      code: 'network_error',
      message: 'The network request failed. Try again later.',
    })
  })
})

describe('an expired access token', () => {
  test('is refreshed once for several requests at the same time, and all of them succeed', async () => {
    await register()
    await backend.set(expired)
    await here.account.refresher.refreshAccessToken()
    await backend.set({ accessTokenSeconds: 3600 })
    const { refreshToken } = await here.account.store.read()
    const fetched = vi.spyOn(globalThis, 'fetch')

    const answers = await Promise.all([
      here.ask('getStyleProfile'),
      here.ask('getStyleProfile'),
      here.ask('putStyleProfile', { styleInfluences: 'brief', additionalContext: '', isEnabled: true }),
    ])
    expect(answers).toMatchObject([
      { ok: true, profile: { isEnabled: true } },
      { ok: true, profile: { isEnabled: true } },
      { ok: true, profile: { styleInfluences: 'brief' } },
    ])
    const refreshes = fetched.mock.calls.filter(([url]) => String(url).endsWith('/v1/auth/refresh'))
    fetched.mockRestore()
    expect(refreshes).toHaveLength(1)
    // The features synchronise at the sign-in, and after the token refresh: account data may have changed.
    expect(here.events.accountRefreshed).toHaveBeenCalledTimes(2)
    expect((await here.account.store.read()).refreshToken).not.toBe(refreshToken)
  })

  test.each([
    ['the devices', () => here.ask('getDevices')],
    ['a new nickname', () => here.ask('updateProfile', { displayName: 'Ada' })],
    ['the end of a device', () => here.ask('logoutDevice', { deviceId: 'desktop' })],
  ])('does not make the request for %s fail', async (_, ask) => {
    await register()
    await new TestUser(backend, email, 'desktop').enter('login')
    await backend.set(expired)
    await here.account.refresher.refreshAccessToken()
    await backend.set({ accessTokenSeconds: 3600 })
    expect(await ask()).toMatchObject({ ok: true })
  })

  test('is never replaced by the token of another user who signed in meanwhile', async () => {
    const next = await TestUser.register(backend, `next-${email}`)
    await register()
    await backend.set(expired)
    await here.account.refresher.refreshAccessToken()
    await backend.fail({ path: '/v1/me/dictionary', delayMs: 60_000 })
    const body = { entries: ['a private name'] }
    const request = here.account.client.request('/v1/me/dictionary', { method: 'PUT', body })
    const { access_token: accessToken, refresh_token: refreshToken } = next.tokens
    await here.account.store.write({ accessToken, refreshToken, email: next.email })
    await backend.reset()
    expect((await request).status).toBe(401)
    await expect(here.account.client.request('/v1/me/dictionary', { account: email })).rejects.toThrow(
      'signed in',
    )
    expect((await next.call('GET', '/v1/me/dictionary')).body).toEqual({ entries: [] })
  })

  test('ends the sign-in when the back end refuses to refresh it', async () => {
    await register()
    await backend.set(expired)
    await here.account.refresher.refreshAccessToken()
    await backend.fail({ path: '/v1/auth/refresh', status: 401, code: 'invalid_token' })
    expect(await here.ask('getStyleProfile')).toMatchObject({ ok: false, code: 'unauthorized' })
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated', email: null })
    expect(here.events.signedOut).toHaveBeenCalledExactlyOnceWith({ byUser: false })
  })

  test("leads to the verification step when the address must be verified, and keeps the user's data", async () => {
    await register()
    await backend.fail({ path: '/v1/auth/refresh', status: 403, code: 'email_not_verified' })
    await expect(here.account.refresher.refreshAccessToken()).rejects.toMatchObject({ kind: 'rejected' })
    expect(await here.authState()).toMatchObject({ status: 'pending_email_verification', email })
    expect(here.events.signedOut).toHaveBeenCalledExactlyOnceWith({ byUser: false })
  })

  test("can be refreshed after an outage of the back end, and requests fail with the back end's code until then", async () => {
    await register()
    await backend.set(expired)
    await here.account.refresher.refreshAccessToken()
    await backend.fail({ path: '/v1/auth/refresh', status: 503, code: 'server_error' })
    expect(await here.ask('getStyleProfile')).toMatchObject({ ok: false, code: 'server_error' })
    await backend.set({ accessTokenSeconds: 3600 })
    expect(await here.ask('getStyleProfile')).toMatchObject({ ok: true })
  })
})

describe('a device that is signed out from another one', () => {
  beforeEach(async () => {
    await register()
    const elsewhere = new TestUser(backend, email, 'desktop')
    await elsewhere.enter('login')
    await elsewhere.call('POST', '/v1/me/devices/logout', { device_id: 'laptop' })
  })

  test('stops dictating, tells its user why, and can sign in again at once', async () => {
    const window = here.desktop.windows.create({ width: 1, height: 1, page: {} })
    Object.assign(mainState, { mainWindow: window, bootstrapComplete: true, activeSession: {} })
    const fetched = vi.spyOn(globalThis, 'fetch')
    const answers = await Promise.all([here.ask('getStyleProfile'), here.ask('getDevices')])
    const paths = fetched.mock.calls.map(([url]) => new URL(String(url)).pathname)
    fetched.mockRestore()

    expect(answers).toMatchObject([{ code: 'device_revoked' }, { code: 'device_revoked' }])
    expect(paths).not.toContain('/v1/auth/refresh')
    expect(here.host.cancelSession).toHaveBeenCalled()
    expect(here.events.signedOut).toHaveBeenCalledTimes(1)
    expect(window.page.received('nuv:forced-logout')).toEqual(['device_revoked'])
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
    expect(await here.ask('authLogin', { email, password: PASSWORD })).toMatchObject({ ok: true })
  })

  test('keeps a new sign-in when the refusal of an old request arrives late', async () => {
    const old = await here.account.store.read()
    await backend.fail({ path: '/v1/me/style-profile', delayMs: 60_000 })
    const late = here.ask('getStyleProfile')
    await here.ask('authLogin', { email, password: PASSWORD })
    await backend.reset()
    expect(await late).toMatchObject({ ok: false })
    const { handleAuthRevocation } = here.account.feature.host!
    expect(await handleAuthRevocation!({ code: 'device_revoked' }, old)).toBe(true)
    expect(await here.authState()).toMatchObject({ status: 'authenticated' })
    expect(here.events.signedOut).not.toHaveBeenCalled()
  })

  test('tells its user at the next start, once the window has loaded', async () => {
    here.restart()
    const { beforeWindows, afterWindows } = here.account.feature
    await beforeWindows!({} as never)
    const window = here.desktop.windows.create({ width: 1, height: 1, page: {} })
    mainState.mainWindow = window
    await afterWindows!()
    here.account.feature.stop!()
    expect(window.page.received('nuv:forced-logout')).toEqual(['device_revoked'])
  })
})

describe('when the back end has lost its accounts', () => {
  let newBackend: typeof backend
  const service = { url: '' }
  const replaced = () => here.events.accountReplaced.mock.calls.flat()

  beforeEach(async () => {
    newBackend = await startTestBackend()
    service.url = backend.url
    await here.remove()
    here = await TestInstallation.create(service)
    here.events.hasAccountData.mockResolvedValue(true)
    await register()
    service.url = newBackend.url
    here.restart()
    await expect(here.account.refresher.refreshAccessToken()).rejects.toMatchObject({ kind: 'rejected' })
  })
  afterEach(() => newBackend.close())

  test('a new account for the same address gets the data of this computer before anything is synchronised', async () => {
    here.events.accountRefreshed.mockClear()
    here.events.accountReplaced.mockImplementation(() => {
      expect(here.events.accountRefreshed).not.toHaveBeenCalled()
    })
    expect(await register(email.toUpperCase())).toMatchObject({ ok: true })
    expect(replaced()).toEqual([email.toUpperCase()])
  })

  test.each([
    ['gets it when the user wants that', 0, true, ['other@example.com']],
    ['gets nothing when they don’t', 1, true, []],
    ['is not entered while they don’t say', 2, false, []],
  ])('the data of this computer: a new account for another address %s', async (_, answer, ok, expected) => {
    here.desktop.answers.message = answer
    expect(await register('other@example.com')).toMatchObject({ ok })
    expect(replaced()).toEqual(expected)
  })

  test.each([
    ['one that is made now is new', () => register('other@example.com'), ['other@example.com']],
    ['one that was there before gets nothing of another user', () => signInElsewhere(), []],
  ])(
    'of accounts for another address, %s, even if the lost back end had a wrong clock',
    async (_, enter, expected) => {
      const synced = { email, createdAt: '2099-01-01T00:00:00.000Z' }
      const folder = here.desktop.app.folder('user-data')
      await writeFile(path.join(folder, 'synced-account.json'), JSON.stringify(synced))
      here.restart()
      here.desktop.answers.message = 0
      expect(await enter()).toMatchObject({ ok: true })
      expect(replaced()).toEqual(expected)
    },
  )

  async function signInElsewhere() {
    await TestUser.register(newBackend, 'other@example.com')
    return here.ask('authLogin', { email: 'other@example.com', password: PASSWORD })
  }

  test('the sign-in fails when the data could not be handed over to the new account', async () => {
    here.events.accountReplaced.mockRejectedValueOnce(new Error('full'))
    expect(await register()).toMatchObject({ ok: false })
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
  })

  test('the sign-in fails while the back end does not say whether the account is new', async () => {
    await newBackend.fail({ path: '/v1/me/profile', status: 503 })
    expect(await register()).toMatchObject({ ok: false, code: 'network_error' })
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
    expect(await here.ask('authLogin', { email, password: PASSWORD })).toMatchObject({ ok: true })
    expect(replaced()).toEqual([email])
  })

  test('an account that still exists does not count as replaced', async () => {
    service.url = backend.url
    here.restart()
    expect(await here.ask('authLogin', { email, password: PASSWORD })).toMatchObject({ ok: true })
    expect(replaced()).toEqual([])
  })
})

describe('signing out', () => {
  test('deletes and revokes the tokens even when cancelling the dictation fails', async () => {
    await register()
    const { refreshToken } = await here.account.store.read()
    mainState.activeSession = {} as never
    here.host.cancelSession.mockRejectedValueOnce(new Error('no runtime'))
    await here.ask('authLogout')
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated', email: null })
    expect(here.events.signedOut).toHaveBeenCalledExactlyOnceWith({ byUser: true })
    const again = await call(backend, 'POST', '/v1/auth/refresh', { refresh_token: refreshToken })
    expect(again.body.error.code).toBe('session_expired')
  })

  test('prevents a response that is still on its way from being stored', async () => {
    await register()
    const send = globalThis.fetch
    const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
      const answer = await send(...request)
      if (request[1]?.method === 'PATCH') await here.ask('authLogout')
      return answer
    })
    expect(await here.ask('updateProfile', { displayName: 'Ada' })).toEqual({ ok: true })
    fetched.mockRestore()
    expect(await readFile(path.join(here.folder, 'user-data/account-cache.json'), 'utf8')).not.toContain(
      'Ada',
    )
  })

  test('does not wait for a dead network', async () => {
    await register()
    await backend.fail({ path: '/v1/auth/logout', delayMs: 60_000 })
    const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.abort())
    const leaving = here.ask('authLogout')
    await vi.waitFor(async () => expect((await here.authState()).status).toBe('unauthenticated'))
    await leaving
    expect(timeout).toHaveBeenCalledWith(5_000)
    timeout.mockRestore()
  })

  test('asks the user first when unsent edits would be lost', async () => {
    await register()
    here.events.hasUnsentEdits.mockResolvedValue(true)
    here.desktop.answers.message = 0
    await here.ask('authLogout')
    expect(await here.authState()).toMatchObject({ status: 'authenticated' })
    here.desktop.answers.message = 1
    await here.ask('authLogout')
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
  })

  test('does nothing when demo mode began or ended after the request was made', async () => {
    await register()
    await here.ask('authLogout', -1)
    expect(await here.authState()).toMatchObject({ status: 'authenticated' })
  })
})

describe('after a restart', () => {
  const authFile = () => path.join(here.folder, 'user-data/auth.json')

  test('without a network the user is still signed in, and the file holds no readable token', async () => {
    await register()
    const { accessToken, refreshToken } = await here.account.store.read()
    const written = await readFile(authFile(), 'utf8')
    for (const token of [accessToken, refreshToken]) expect(written).not.toContain(token)

    here.restart()
    await backend.fail({ path: '/v1/auth/refresh', cut: true })
    here.events.accountRefreshed.mockClear()
    await here.account.feature.beforeWindows!({} as never)
    expect(await here.authState()).toMatchObject({ status: 'authenticated', email, profile: { email } })
    // Even without a network, the features are told to synchronise, so that they retry to send earlier edits.
    await vi.waitFor(() => expect(here.events.accountRefreshed).toHaveBeenCalledOnce())
    await here.account.feature.shutDown!({} as never)
    expect((await here.account.store.read()).refreshToken).toBe(refreshToken)
  })

  test('the response to a token refresh that was pending at the quit is stored', async () => {
    await register()
    const before = await here.account.store.read()
    here.restart()
    await backend.fail({ path: '/v1/auth/refresh', delayMs: 200 })
    const fetched = vi.spyOn(globalThis, 'fetch')
    await here.account.feature.beforeWindows!({} as never)
    await vi.waitFor(() => expect(fetched).toHaveBeenCalled())
    fetched.mockRestore()
    await here.account.feature.shutDown!({} as never)
    here.restart()
    expect((await here.account.store.read()).refreshToken).not.toBe(before.refreshToken)
    expect(await here.account.refresher.refreshAccessToken()).toBeTruthy()
  })

  test('the user appears signed out while the file with the tokens can’t be read, and signed in once it can', async () => {
    await register()
    const away = `${authFile()}.away`
    await rename(authFile(), away)
    await mkdir(authFile())
    here.restart()
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
    await rmdir(authFile())
    await rename(away, authFile())
    expect(await here.authState()).toMatchObject({ status: 'authenticated' })
  })

  test('development builds need a new sign-in', async () => {
    here.restart({ isPackaged: false })
    await register()
    expect(await here.authState()).toMatchObject({ status: 'authenticated' })
    here.restart({ isPackaged: false })
    expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
  })

  test('refreshed tokens are there although the disk refused them at first', async () => {
    await register()
    await rm(path.dirname(authFile()), { recursive: true })
    await writeFile(path.dirname(authFile()), 'in the way')
    const token = await here.account.refresher.refreshAccessToken()
    expect(await here.ask('getDevices')).toMatchObject({ ok: true })

    await rm(path.dirname(authFile()))
    await here.account.feature.woke!()
    here.restart()
    expect((await here.account.store.read()).accessToken).toBe(token)
  })
})

test('devices are listed and removed, and the nickname is changed', async () => {
  await register()
  await new TestUser(backend, email, 'desktop').enter('login')
  expect(await here.ask('updateProfile', { displayName: 'Ada' })).toEqual({ ok: true })
  expect((await here.authState()).profile?.displayName).toBe('Ada')
  expect(await here.ask('getDevices')).toMatchObject({
    devices: [
      { deviceId: 'laptop', isCurrent: true, platform: process.platform, appVersion: '1.0.0' },
      { deviceId: 'desktop', isCurrent: false },
    ],
  })
  expect(await here.ask('logoutDevice', { deviceId: 'desktop' })).toEqual({ ok: true, deviceId: 'desktop' })
  expect(await here.ask('getDevices')).toMatchObject({ devices: [{ deviceId: 'laptop' }] })
})

test('a user who has verified the address in the browser is no longer asked for it when the window gets the focus', async () => {
  await register()
  const isVerified = async () => (await here.authState()).profile?.emailVerified
  await call(backend, 'POST', '/__test/verify', { email, verified: false })
  await here.ask('updateProfile', { displayName: 'Ada' })
  expect(await isVerified()).toBe(false)
  await call(backend, 'POST', '/__test/verify', { email })
  here.account.feature.windowFocused!({} as never)
  await vi.waitFor(async () => expect(await isVerified()).toBe(true))
})

test('a profile that could not be fetched at the sign-in is fetched when the window gets the focus', async () => {
  await backend.fail({ path: '/v1/me/profile', status: 503 })
  await register()
  expect(await here.authState()).toMatchObject({ status: 'authenticated', profile: null })
  here.account.feature.windowFocused!({} as never)
  await vi.waitFor(async () => expect((await here.authState()).profile).toMatchObject({ email }))
})

test('demo mode shows an account of its own, sends nothing to the back end and leaves the real account alone', async () => {
  await register()
  const device = { platform: null, appVersion: null, lastSeenAt: '', createdAt: '' }
  const leave = vi.fn(async () => setDemoWorkspace(null))
  setDemoWorkspace({
    locale: 'en',
    account: authStateSchema.parse({ status: 'authenticated', profile: { email: 'demo@nuvra.example' } }),
    devices: [
      { ...device, deviceId: 'this', isCurrent: true },
      { ...device, deviceId: 'phone', isCurrent: false },
    ],
    statistics: () => ({}) as DictationStats,
    leave,
  })
  const fetched = vi.spyOn(globalThis, 'fetch')
  expect(await here.ask('authLogin', { email, password: PASSWORD })).toMatchObject({ code: 'demo_mode' })
  expect(await here.ask('updateProfile', { displayName: ' Ada ' })).toEqual({ ok: true })
  expect((await here.authState()).profile?.displayName).toBe('Ada')
  expect(await here.ask('logoutDevice', { deviceId: 'this' })).toMatchObject({ code: 'device_not_found' })
  expect(await here.ask('logoutDevice', { deviceId: 'phone' })).toMatchObject({ ok: true })
  expect(await here.ask('getDevices')).toMatchObject({ devices: [{ deviceId: 'this' }] })
  await here.ask('authLogout')
  expect(leave).toHaveBeenCalled()
  expect(fetched).not.toHaveBeenCalled()
  fetched.mockRestore()
  expect(await here.authState()).toMatchObject({ status: 'authenticated', email })
})
