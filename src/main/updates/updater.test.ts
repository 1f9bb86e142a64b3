import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateInfo } from '#shared/updates/records'
import { createUpdates } from '../../../platform/desktop/updater'
import { THIS_SYSTEM } from '../../../platform/desktop/updater/installed-versions'
import { UpdateHost } from '../../../test/support/update-host'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { Updater } from './updater'

let host: UpdateHost
let app: FakeDesktop['app']
let updater: Updater
let states: UpdateInfo['state'][]
let preparations: (() => Promise<void>)[]
const recover = vi.fn(async () => {})

const source = () => ({
  feedUrl: host.feedUrl,
  publicKey: host.publicKey,
  installedIn: path.join(app.folders, 'program'),
})

function createUpdater(): Updater {
  states = []
  const created = new Updater({
    app,
    updates: createUpdates(app, source()),
    fetchReleaseNote: async () => null,
    changed() {
      const { state } = created.getState()
      if (state !== states.at(-1)) states.push(state)
    },
    prepareInstall: async () => preparations.shift()?.(),
    recoverFromFailedInstall: recover,
  })
  return created
}

beforeEach(async () => {
  host = await UpdateHost.start()
  ;({ app } = installFakeDesktop())
  app.folders = await mkdtemp(path.join(tmpdir(), 'updater-'))
  preparations = []
  updater = createUpdater()
  await host.offer('1.1.0', { 'package.json': '{ "main": "index.js" }', 'index.js': '' })
})
afterEach(async () => {
  vi.useRealTimers()
  updater.stop()
  await host.close()
  await rm(app.folders, { recursive: true })
})

const becomes = (state: Partial<UpdateInfo>) =>
  vi.waitFor(() => expect(updater.getState()).toMatchObject(state))

test('a newer version is downloaded automatically, and the restart waits until the application has cleaned up', async () => {
  await updater.check()
  await becomes({ state: 'downloaded', version: '1.1.0', progress: 100 })
  expect(states).toEqual(['checking', 'available', 'downloading', 'downloaded'])

  let putAway = () => {}
  preparations.push(() => new Promise(resolve => (putAway = resolve)))
  const installs = [updater.installAndRestart(), updater.installAndRestart()]
  expect([app.relaunches, app.quits]).toEqual([0, 0])
  putAway()
  await Promise.all(installs)
  expect([app.relaunches, app.quits]).toEqual([1, 1])

  app.version = '1.1.0'
  updater = createUpdater()
  await updater.start()
  expect(updater.getState()).toMatchObject({ isFirstRunAfterUpdate: true, previousVersion: '1.0.0' })
  updater = createUpdater()
  await updater.start()
  expect(updater.getState().isFirstRunAfterUpdate).toBe(false)
})

test('when work can’t be saved, the application continues and the update can be installed later', async () => {
  await updater.check()
  await becomes({ state: 'downloaded' })
  preparations.push(() => Promise.reject(new Error('disk full')))
  await updater.installAndRestart()
  expect(updater.getState()).toMatchObject({ state: 'error', error: 'disk full' })
  expect([app.quits, recover.mock.lastCall]).toEqual([0, ['disk full']])

  await updater.check()
  await becomes({ state: 'downloaded' })
  expect(host.downloads).toBe(1)
  await updater.installAndRestart()
  expect(app.relaunches).toBe(1)
})

test('a version that the system has installed over the running one is used after a restart', async () => {
  const program = path.join(app.folders, 'program')
  await mkdir(program)
  await updater.start()
  await writeFile(path.join(program, 'package.json'), '{ "version": "1.0.1" }')
  await becomes({ state: 'downloaded', version: '1.0.1' })
  await updater.installAndRestart()
  expect(app.relaunches).toBe(1)
})

test('an installation restarts into the version of the system, unless that is older than the running one', async () => {
  const manifest = path.join(app.folders, 'program/package.json')
  await mkdir(path.dirname(manifest))
  await writeFile(manifest, '{ "version": "1.0.0" }')
  app.version = '1.0.2'
  const updates = createUpdates(app, source())
  await writeFile(manifest, '{ "version": "1.0.1" }')
  await expect(updates.install()).rejects.toMatchObject({ code: 'damaged' })
  await writeFile(manifest, '{ "version": "1.0.3" }')
  await updates.install()
  expect(app.relaunches).toBe(1)
})

test('a downloaded version is deleted once the system has installed a newer one', async () => {
  await updater.check()
  await becomes({ state: 'downloaded' })
  const versions = () => readdir(path.join(app.folder('user-data'), 'updates', THIS_SYSTEM))
  expect(await versions()).toEqual(['1.1.0'])
  app.version = '1.2.0'
  createUpdates(app, source()).passTrial()
  await vi.waitFor(async () => expect(await versions()).toEqual([]))
})

test('the application quits when the system has uninstalled it', async () => {
  const program = path.join(app.folders, 'program')
  await mkdir(program)
  await writeFile(path.join(program, 'package.json'), '{ "version": "1.0.0" }')
  updater = createUpdater()
  await updater.start()
  await rm(program, { recursive: true })
  await vi.waitFor(() => expect(app.quits).toBe(1))
  expect(app.relaunches).toBe(0)
})

const packageOnOffer = () => Object.values(host.feed.packages)[0]!

test.each([
  ['a package that arrives damaged', () => host.deliveries.push('damaged'), '更新包已损坏，请重新下载。'],
  ['a package that would fill the disk', () => host.deliveries.push('huge'), '更新包已损坏，请重新下载。'],
  [
    'a package of somebody else',
    () => (packageOnOffer().sha256 = 'f'.repeat(64)),
    '更新包的签名无效，未安装。',
  ],
  ['an old package under a new name', () => (host.feed.version = '1.2.0'), '更新包的签名无效，未安装。'],
  ['a package for newer systems', () => (packageOnOffer().cLibrary = '99.1'), '新版本需要更新的操作系统。'],
  ['a connection that breaks', () => host.deliveries.push('cut'), '请检查你的网络连接'],
])('%s is not installed', async (_fault, breakIt, error) => {
  breakIt()
  await updater.check()
  await becomes({ state: 'error', error })
  await updater.installAndRestart()
  expect(app.relaunches).toBe(0)
})

test('a download without progress for 45 seconds is started again once, and then fails', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const arrived = async (downloads: number) => {
    await vi.waitFor(() => expect(host.downloads).toBe(downloads))
    await becomes({ progress: 50 })
  }
  host.deliveries = ['stalls', 'whole', 'stalls', 'stalls']
  await updater.check()
  await arrived(1)
  vi.advanceTimersByTime(45_000)
  await becomes({ state: 'downloaded' })
  expect(states).toEqual(['checking', 'available', 'downloading', 'downloaded'])

  await host.offer('1.2.0', { 'package.json': '{}' })
  updater = createUpdater()
  await updater.check()
  await arrived(3)
  vi.advanceTimersByTime(45_000)
  await arrived(4)
  vi.advanceTimersByTime(45_000)
  await becomes({ state: 'error', error: '下载更新失败' })
})

test('closing the news of this version discards neither a downloaded update nor a required one', async () => {
  await updater.check()
  await becomes({ state: 'downloaded' })
  updater.dismiss()
  expect(updater.getState()).toMatchObject({ state: 'downloaded', version: '1.1.0' })
  updater.setError('offline')
  updater.setUpToDate()
  await updater.installAndRestart()
  expect(app.relaunches).toBe(1)

  const offer = { version: '1.1.0', downloadUrl: 'http://127.0.0.1/new', releaseNotes: '' }
  updater = createUpdater()
  updater.setPolicyFields({ ...offer, updateRequired: true, state: 'available' })
  updater.dismiss()
  expect(updater.getState()).toMatchObject({ state: 'available', updateRequired: true })

  updater = createUpdater()
  updater.setPolicyFields({ ...offer, updateRequired: false, state: 'available' })
  updater.dismiss()
  expect(updater.getState()).toMatchObject({ state: 'idle', version: '', downloadUrl: '' })
})

test('an update that is missing in the feed stays available, with an address for a manual download', async () => {
  host.feed.packages = {}
  updater.setPolicyFields({
    version: '1.1.0',
    updateRequired: false,
    downloadUrl: 'http://x/',
    releaseNotes: '',
  })
  await updater.check()
  expect(updater.getState()).toMatchObject({ state: 'available', version: '1.1.0' })
  await updater.downloadUpdate()
  expect(updater.getState()).toMatchObject({ state: 'error', downloadUrl: 'http://x/' })
})

test('a development build says that it can’t update itself', async () => {
  app.isPackaged = false
  await updater.check()
  expect(updater.getState().error).toContain('开发模式')
  // Installing does nothing when the developer tools only pretend that an update was downloaded.
  updater.replaceState({ ...updater.getState(), state: 'downloaded' })
  await updater.installAndRestart()
  expect(updater.getState().state).toBe('downloaded')
})
