import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'

let desktop: FakeDesktop
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(console, 'error').mockReturnValue()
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
async function loseWindows(isDisplayGone = false): Promise<void> {
  vi.resetModules()
  const { installDesktop } = await import('../base/desktop')
  installDesktop(desktop)
  const { startAnewWithoutWindows } = await import('./lost-windows')
  const { relaunches, quits } = desktop.app
  const quit = {
    quitCleanup: async () => expect([desktop.app.relaunches, desktop.app.quits]).toEqual([relaunches, quits]),
  }
  await startAnewWithoutWindows({ ...desktop, quit }, { reason: 'SIGSEGV', isDisplayGone })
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

test('without a display there is nothing to start for', async () => {
  await loseWindows(true)
  expect(desktop.app.relaunches).toBe(0)
})
