import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import type { FakeWindow } from '../base/testing/fake-windows'
import { startApplication } from './start'

let desktop: FakeDesktop
const userData = (file: string) => path.join(desktop.app.folder('user-data'), file)
// Silences standard error, to which messages to the user are also written.
vi.spyOn(process.stderr, 'write').mockReturnValue(true)
beforeEach(async () => {
  desktop = installFakeDesktop()
  desktop.app.folders = await mkdtemp(path.join(tmpdir(), 'application-'))
})
afterEach(async () => {
  // End all work of this start: it would go on writing, also into the folder of the next test.
  await quit()
  await rm(desktop.app.folders, { recursive: true })
})

async function quit(): Promise<void> {
  const { quits } = desktop.app
  // Don't wait when the quit isn't held back, since nothing has to be cleaned up then.
  if (!desktop.app.isPrevented('quitRequested')) return
  // Answer the request to save drafts like a page that has none.
  const { mainWindow } = mainState
  if (mainWindow) await desktop.messages.ask('nuv:__drafts-saved', mainWindow.page)
  await vi.waitFor(() => expect(desktop.app.quits).toBeGreaterThan(quits))
}

test('a database from a newer version is left as it is, and the user is told about it', async () => {
  await mkdir(desktop.app.folder('user-data'), { recursive: true })
  const newer = new Sqlite(userData('nuv.db'))
  newer.pragma('user_version = 99')
  newer.close()
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop)
  const message = expect.stringMatching(new RegExp(`a newer version of Nuvra.*${userData('nuv.db')}`, 's'))
  expect(told.mock.calls).toEqual([[expect.any(String), message, 'OK']])
  expect(desktop.app).toMatchObject({ quits: 1, exitCode: 1 })
  expect(desktop.windows.created).toEqual([])
  // Other users of the computer must not be able to read the user-data folder, even after a failed start.
  expect((await stat(userData('.'))).mode & 0o077).toBe(0)
})

test('damaged files are kept and reported one after the other, and the application starts with new ones', async () => {
  await mkdir(desktop.app.folder('user-data'), { recursive: true })
  await writeFile(userData('nuv.db'), 'no database, but perhaps somebody can mend it')
  let read = () => {}
  const told = vi.spyOn(desktop.dialogs, 'error').mockImplementation(
    () =>
      new Promise(resolve => {
        read = resolve
      }),
  )
  await startApplication(desktop, tell => tell({ damagedFile: '/accounts.damaged' }))
  const [file] = (await readdir(userData('.'))).filter(name => name.startsWith('nuv.db.damaged-'))
  expect(await readFile(userData(file!), 'utf8')).toContain('mend it')
  for (const [index, kept] of ['/accounts.damaged', userData(file!)].entries()) {
    await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(index + 1))
    expect(told).toHaveBeenLastCalledWith(expect.any(String), expect.stringContaining(kept), 'OK')
    read()
  }
})

test.each([
  ['zh', Object.assign(new Error('No browser was found'), { code: 'BROWSER_MISSING' }), '请安装 Chromium'],
  [
    'en',
    Object.assign(new Error('No answer'), { code: 'BROWSER_SILENT' }),
    'The browser that shows Nuvra’s windows',
  ],
  ['en', Object.assign(new Error('No usable sandbox!'), { code: 'BROWSER_ENDED' }), 'No usable sandbox!'],
  ['en', Object.assign(new Error('ENOSPC: …, write'), { code: 'ENOSPC' }), 'The disk is full.'],
  ['en', Object.assign(new Error('EROFS: …, mkdir'), { code: 'EROFS' }), 'Nuvra cannot write to'],
  ['zh', Object.assign(new Error('EISDIR: …, read'), { code: 'EISDIR' }), '启动时出现意外错误'],
])('a start that fails says why in the user’s language: %s, %s', async (uiLanguage, error, reason) => {
  await mkdir(desktop.app.folder('user-data'), { recursive: true })
  await writeFile(userData('settings.json'), JSON.stringify({ uiLanguage }))
  desktop.app.whenReady = async () => {
    throw error
  }
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop)
  expect(told.mock.calls).toEqual([
    [expect.any(String), expect.stringContaining(reason), uiLanguage === 'zh' ? '确定' : 'OK'],
  ])
  expect(desktop.app).toMatchObject({ quits: 1, exitCode: 1 })
})

test.each([
  ['newer-accounts', 'comes from a newer version'],
  ['folder-protected', 'can’t use the folder'],
  ['disk-full', 'The disk is full'],
  ['no-answer', 'is running already'],
  ['unknown', 'Quit Nuvra and open it again'],
])('without a local back end the application opens and says what to do: %s', async (whyAbsent, remedy) => {
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop, tell => tell({ whyAbsent }))
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce())
  expect(told).toHaveBeenCalledWith('The local service can’t start', expect.stringContaining(remedy), 'OK')
  expect(desktop.app.quits).toBe(0)
})

test('a new version that fails to start shows no message, since the previous version takes over', async () => {
  desktop.app.whenReady = async () => {
    throw new Error('A part of it does not fit this computer')
  }
  vi.spyOn(desktop.updates, 'isOnTrial').mockReturnValue(true)
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop)
  expect(told).not.toHaveBeenCalled()
  expect(desktop.app).toMatchObject({ quits: 1, exitCode: 1 })
})

test('a version that takes over tells the user which newer version has failed', async () => {
  vi.spyOn(desktop.updates, 'passTrial').mockReturnValue('1.1.0')
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop)
  await vi.waitFor(() =>
    expect(told.mock.calls).toEqual([[expect.any(String), expect.stringContaining('1.1.0'), 'OK']]),
  )
})

test('when the settings can’t be read, the application says so and quits, instead of running without a window', async () => {
  await mkdir(userData('settings.json'), { recursive: true })
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop)
  expect(told).toHaveBeenCalledOnce()
  expect(desktop.app.quits).toBe(1)
})

test('a second instance quits without opening a window', async () => {
  desktop.app.requestSingleInstance = () => false
  await startApplication(desktop)
  expect([desktop.app.quits, desktop.windows.created]).toEqual([1, []])
})

test('a start shows the main window and gives the computer its id, and the quit removes all listeners', async () => {
  await startApplication(desktop)
  const window = mainState.mainWindow as FakeWindow
  window.emit('readyToShow')
  await vi.waitFor(() => expect(window.isVisible()).toBe(true))
  const deviceId = await readFile(userData('device-id.txt'), 'utf8')
  const snapshot = await desktop.messages.ask('nuv:get-snapshot', window.page)
  expect(snapshot).toMatchObject({ state: { settings: { installId: deviceId } } })
  await expect(desktop.messages.ask('nuv:start-session', window.page)).rejects.toThrow(
    'Sign in to start dictating.',
  )

  await quit()
  expect(desktop.theme.listenerCount('changed')).toBe(0)
  expect(desktop.powerEvents.eventNames()).toEqual([])
})
