import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { BackendError } from '#shared/errors/envelope'
import type { JsonFileStore } from '../base/json-file-store'
import { AuthStore, SIGNED_OUT, type StoredAuth, type TokenPair } from './auth-store'
import { TokenRefresher } from './token-refresh'
import type { TokenSealing } from './token-sealing'

const pair = (name: string): TokenPair => ({
  accessToken: `access ${name}`,
  refreshToken: `refresh ${name}`,
  accessExpiresAt: null,
  refreshExpiresAt: null,
})
const refusal = (httpStatus: number): BackendError => ({ code: 'invalid_token', message: '', httpStatus })

let store: AuthStore
const requestTokenRefresh = vi.fn<(refreshToken: string) => Promise<TokenPair | BackendError>>()
const onRejected = vi.fn(async () => {})
let refresher: TokenRefresher

beforeEach(async () => {
  vi.resetAllMocks()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const file = { read: async () => SIGNED_OUT, write: async (auth: StoredAuth) => auth }
  store = new AuthStore(
    file as unknown as JsonFileStore<StoredAuth>,
    { open: String, seal: String } as never as TokenSealing,
  )
  await store.write({ ...pair('1'), email: 'a@b.de' })
  refresher = new TokenRefresher({ store, requestTokenRefresh, onRejected })
})

describe('while a refresh is under way', () => {
  test('a sign-out isn’t undone', async () => {
    requestTokenRefresh.mockImplementation(async () => {
      await store.clear()
      return pair('2')
    })
    await expect(refresher.refreshAccessToken()).rejects.toMatchObject({
      kind: 'no_session',
      httpStatus: 401,
    })
    expect(await store.read()).toEqual(SIGNED_OUT)
  })

  test('a new sign-in is kept, even if the back end refuses the old tokens', async () => {
    requestTokenRefresh.mockImplementation(async () => {
      await store.write(pair('new'))
      return refusal(401)
    })
    expect(await refresher.refreshAccessToken({ staleAccessToken: 'access 1' })).toBe('access new')
    expect(onRejected).not.toHaveBeenCalled()
  })

  test('tokens that are replaced again and again make the refresh fail', async () => {
    let turn = 1
    requestTokenRefresh.mockImplementation(async () => {
      await store.write({ refreshToken: `refresh ${++turn}` })
      return refusal(401)
    })
    await expect(refresher.refreshAccessToken()).rejects.toMatchObject({ code: 'refresh_conflict' })
    expect(requestTokenRefresh).toHaveBeenCalledTimes(3)
  })

  test('a pause waits for the answer and blocks further refreshes', async () => {
    let answer = (_pair: TokenPair) => {}
    requestTokenRefresh.mockReturnValue(
      new Promise(resolve => {
        answer = resolve
      }),
    )
    const running = refresher.refreshAccessToken()
    await vi.waitFor(() => expect(requestTokenRefresh).toHaveBeenCalled())
    const seen = refresher.withRefreshesPaused(async () => {
      await expect(refresher.refreshAccessToken()).rejects.toMatchObject({ code: 'demo_mode' })
      return (await store.read()).accessToken
    })
    answer(pair('2'))
    expect(await running).toBe('access 2')
    expect(await seen).toBe('access 2')
  })
})

test('a token that another caller has replaced is not refreshed again', async () => {
  expect(await refresher.refreshAccessToken({ staleAccessToken: 'access 0' })).toBe('access 1')
  expect(requestTokenRefresh).not.toHaveBeenCalled()
})

test.each([
  [121, 0],
  [119, 1],
  [Number.NaN, 1],
])('an access token with %s s left leads to %s refreshes', async (secondsLeft, refreshes) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  requestTokenRefresh.mockResolvedValue(pair('2'))
  const expiry = Date.now() + secondsLeft * 1000
  await store.write({ accessExpiresAt: secondsLeft ? new Date(expiry).toISOString() : 'soon' })
  await refresher.getValidAccessToken(120_000)
  vi.useRealTimers()
  expect(requestTokenRefresh).toHaveBeenCalledTimes(refreshes)
})
