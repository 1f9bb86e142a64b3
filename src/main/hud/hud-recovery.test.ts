import { beforeEach, expect, test, vi } from 'vitest'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import type { FakeWindow } from '../base/testing/fake-windows'
import { sampleSession, sampleSnapshot } from '../base/testing/sample-snapshot'
import { createHudWindow, recoverHudWindow, showHud } from './hud-window'

let desktop: FakeDesktop

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  desktop = installFakeDesktop()
})

test('a HUD whose page crashed is replaced and shows the dictation again, and events of its old window are ignored', async () => {
  mainState.lastBroadcastedSnapshot = sampleSnapshot({ activeSession: sampleSession() })
  await createHudWindow('dark')
  const first = mainState.hudWindow as FakeWindow
  expect(first.page.address).toBe('http://nuv.localhost/index.html?theme=dark#/hud')
  expect(first.isVisible()).toBe(true)

  first.page.crash()
  // A crash can be reported twice: by the browser, and by the code that wants to show the HUD.
  await recoverHudWindow('crashed')
  const second = mainState.hudWindow as FakeWindow
  expect([first.isDestroyed(), second === first, desktop.windows.all()]).toEqual([true, false, [second]])
  expect([second.isVisible(), second.page.received('nuv:snapshot').length]).toEqual([true, 1])
  first.emit('closed')
  expect(mainState.hudWindow).toBe(second)
})

test('a HUD that cannot load leaves no window behind, and closing one only hides it', async () => {
  desktop.windows.load = () => Promise.reject(new Error('ERR_FAILED'))
  await expect(createHudWindow('light')).rejects.toThrow('ERR_FAILED')
  expect([desktop.windows.all(), mainState.hudWindow, mainState.hudWindowLoading]).toEqual([[], null, false])

  desktop.windows.load = async () => {}
  await createHudWindow('light')
  mainState.hudWindow?.close()
  expect(mainState.hudWindow?.isDestroyed()).toBe(false)
})

test('showing a HUD that has crashed or is gone creates a new one, once the start has created the windows', async () => {
  showHud()
  expect(desktop.windows.all()).toEqual([])
  mainState.bootstrapComplete = true
  await createHudWindow('light')
  const crashed = mainState.hudWindow as FakeWindow
  crashed.page.state = 'crashed'
  showHud()
  const second = await vi.waitUntil(() => mainState.hudWindow !== crashed && mainState.hudWindow)
  second.destroy()
  showHud()
  await vi.waitUntil(() => mainState.hudWindow)
  expect([crashed.isDestroyed(), desktop.windows.all().length]).toEqual([true, 1])
})
