import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateInfo } from '#shared/updates/records'
import { startTestBackend } from '../../../platform/backend/testing/test-user'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { Updater } from './updater'
import { VersionPolicy } from './version-policy'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let updater: Updater
let policy: VersionPolicy
const readDeviceId = vi.fn(async () => 'laptop')

beforeAll(async () => {
  backend = await startTestBackend()
  vi.stubEnv('NUV_BACKEND_PORT', String(backend.port))
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await backend.close()
})
beforeEach(() => {
  const { app, updates } = installFakeDesktop()
  updater = new Updater({
    app,
    updates,
    fetchReleaseNote: async () => null,
    changed() {},
    async prepareInstall() {},
    async recoverFromFailedInstall() {},
  })
  policy = new VersionPolicy({ updater, version: '1.4.2', readDeviceId, apiOrigin: backend.url })
})
afterEach(async () => {
  policy.stop()
  vi.useRealTimers()
  await backend.reset()
})

const release = {
  latest_version: '1.5.0',
  min_supported_version: '1.3.0',
  force_upgrade: false,
  download_url: 'http://127.0.0.1/new',
  release_notes: 'Better.',
}

const cases: [string, Partial<typeof release>, Partial<UpdateInfo>][] = [
  ['a newer version', {}, { state: 'available', version: '1.5.0', updateRequired: false }],
  ['a forced one', { force_upgrade: true }, { state: 'available', updateRequired: true }],
  [
    'an end of support without a newer version',
    { min_supported_version: '1.4.3', latest_version: '1.4.2' },
    { state: 'available', updateRequired: true, downloadUrl: release.download_url },
  ],
  [
    'the newest version',
    { latest_version: '1.4.2', force_upgrade: true },
    { state: 'up-to-date', version: '' },
  ],
]

test.each(cases)(
  '%s is reported by the back end or, when that fails, by the update host',
  async (_, change, state) => {
    await backend.set({ release: { ...release, ...change } })
    await policy.checkPolicy()
    expect(updater.getState()).toMatchObject(state)

    updater.setUpToDate()
    await backend.fail({ path: '/v1/version/check', status: 503 })
    await policy.checkPolicy()
    expect(updater.getState()).toMatchObject(state)
  },
)

test('only a check that the user requested reports a failure, or that there is nothing new', async () => {
  const failAll = async () => {
    await backend.fail({ path: '/v1/version/check', status: 503 })
    await backend.fail({ path: '/releases', status: 503 })
  }
  await failAll()
  await policy.checkPolicy()
  expect(updater.getState().state).toBe('idle')
  await failAll()
  const check = policy.manualCheck()
  expect(updater.getState().state).toBe('checking')
  await check
  expect(updater.getState()).toMatchObject({ state: 'error', error: 'Fallback returned 503' })

  await policy.checkPolicy()
  expect(updater.getState()).toMatchObject({ state: 'up-to-date', backgroundDownload: true })
  await policy.manualCheck()
  expect(updater.getState()).toMatchObject({ state: 'up-to-date', backgroundDownload: false })
})

test('a version that the user has to download is mentioned once, and again when they ask', async () => {
  const isMentioned = async (check: Promise<void>) => {
    await check
    return !updater.getState().backgroundDownload
  }
  await backend.set({ release })
  expect(await isMentioned(policy.checkPolicy())).toBe(true)
  expect(await isMentioned(policy.checkPolicy())).toBe(false)
  expect(await isMentioned(policy.manualCheck())).toBe(true)
  await backend.set({ release: { ...release, latest_version: '1.6.0' } })
  expect(await isMentioned(policy.checkPolicy())).toBe(true)
})

test('a dictation waits for the first check, but no longer than 12 seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  await policy.waitForFirstCheck()
  readDeviceId.mockReturnValueOnce(new Promise(() => {}))
  policy.start()
  const waited = vi.fn()
  const waiting = policy.waitForFirstCheck().then(waited)
  await vi.advanceTimersByTimeAsync(11_999)
  expect(waited).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await waiting
})

test('checks are repeated every four hours and soon after a long sleep', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  const check = vi.spyOn(policy, 'checkPolicy')
  const minutes = (count: number) => vi.advanceTimersByTime(count * 60_000)
  policy.woke()
  minutes(1)
  expect(check).toHaveBeenCalledTimes(0)
  policy.start()
  minutes(10)
  policy.woke()
  minutes(1)
  expect(check).toHaveBeenCalledTimes(1)
  minutes(30)
  policy.woke()
  policy.woke()
  vi.advanceTimersByTime(14_999)
  expect(check).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  expect(check).toHaveBeenCalledTimes(2)
  minutes(4 * 60)
  expect(check).toHaveBeenCalledTimes(3)
  policy.stop()
  minutes(4 * 60)
  expect(check).toHaveBeenCalledTimes(3)
})
