import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MainProcessState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { sampleSnapshot } from '../base/testing/sample-snapshot'
import { Messenger } from './messenger'

let desktop: FakeDesktop
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  desktop = installFakeDesktop()
  desktop.app.isPackaged = false
  desktop.app.folders = await mkdtemp(path.join(tmpdir(), 'nuvra-lost-windows-'))
  desktop.app.folder = () => desktop.app.folders
})
afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  await rm(desktop.app.folders, { recursive: true })
})

/** Each time in another process, with what is under way put away first. */
async function loseWindows(isDisplayGone = false, state: Partial<MainProcessState> = {}): Promise<void> {
  vi.resetModules()
  const { mainState } = await import('../base/state')
  Object.assign(mainState, state)
  const { installDesktop } = await import('../base/desktop')
  installDesktop(desktop)
  const { startAnewWithoutWindows } = await import('./lost-windows')
  const { relaunches, quits } = desktop.app
  const quit = {
    quitCleanup: async () => expect([desktop.app.relaunches, desktop.app.quits]).toEqual([relaunches, quits]),
  }
  const messenger = new Messenger(desktop.dialogs)
  await startAnewWithoutWindows({ ...desktop, messenger, quit }, { reason: 'SIGSEGV', isDisplayGone })
  expect(desktop.app.quits).toBe(quits + 1)
}

test('an application that loses its windows starts anew, but not for ever', async () => {
  const told = vi.spyOn(desktop.dialogs, 'error')
  for (let time = 0; time < 3; time++) await loseWindows()
  expect(desktop.app.relaunches).toBe(3)
  await loseWindows()
  expect(desktop.app.relaunches).toBe(3)
  expect(told).toHaveBeenCalledOnce()

  vi.advanceTimersByTime(11 * 60_000)
  await loseWindows()
  expect(desktop.app.relaunches).toBe(4)
})

test('the new start leaves the main window closed only for whoever had closed it, and not later', async () => {
  const { startsOutOfSight } = await import('./lost-windows')
  const folder = desktop.app.folders
  const mainWindow = desktop.windows.create({ width: 1, height: 1, show: false, page: {} })
  await loseWindows(false, { mainWindow })
  expect(startsOutOfSight(folder)).toBe(false)
  await loseWindows(false, { mainWindow, mainReadyToShow: true, lastBroadcastedSnapshot: sampleSnapshot() })
  expect(startsOutOfSight(folder)).toBe(true)
  vi.advanceTimersByTime(2 * 60_000)
  expect(startsOutOfSight(folder)).toBe(false)
})

test('without a display there is nothing to start for', async () => {
  await loseWindows(true)
  expect(desktop.app.relaunches).toBe(0)
})
