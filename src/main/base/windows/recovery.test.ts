import { beforeEach, expect, test, vi } from 'vitest'
import { createHudWindow, recoverHudWindow } from '../../app/windows/hud'
import { mainState } from '../state'
import { type FakeDesktop, installFakeDesktop } from '../testing/fake-desktop'
import type { FakeWindow } from '../testing/fake-windows'
import { sampleSession, sampleSnapshot } from '../testing/sample-snapshot'
import { decideRendererRecovery, RendererRecoveryPolicy } from './recovery'

let desktop: FakeDesktop

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  desktop = installFakeDesktop()
})

test.each([
  [{ reason: 'crashed' }, 'recreate'],
  [{ reason: 'killed', exitCode: 9 }, 'recreate'],
  [{ reason: 'killed', exitCode: 0, crashed: true }, 'recreate'],
  [{ reason: 'killed', exitCode: 0 }, 'ignore'],
  [{ reason: 'clean-exit' }, 'ignore'],
  [{ reason: 'oom', attemptsInWindow: 3 }, 'give-up'],
  [{ reason: 'clean-exit', attemptsInWindow: 3 }, 'ignore'],
  [{ reason: 'crashed', appQuitting: true }, 'ignore'],
] as const)('%o: %s', (loss, decision) => {
  expect(decideRendererRecovery({ appQuitting: false, attemptsInWindow: 0, ...loss })).toBe(decision)
})

test('three recoveries a minute, counted from each of them', () => {
  let now = 0
  const policy = new RendererRecoveryPolicy(() => now)
  const ask = (at: number) => {
    now = at
    return policy.requestRecovery('oom', false)
  }
  expect([0, 20_000, 40_000, 59_999].map(ask)).toEqual(['recreate', 'recreate', 'recreate', 'give-up'])
  expect([60_000, 60_001].map(ask)).toEqual(['recreate', 'give-up'])
})

test('a HUD whose page died is replaced, shows the dictation again, and its old window has no more say', async () => {
  mainState.lastBroadcastedSnapshot = sampleSnapshot({ activeSession: sampleSession() })
  await createHudWindow('dark')
  const first = mainState.hudWindow as FakeWindow
  expect(first.page.address).toBe('http://nuv.localhost/index.html?theme=dark#/hud')
  expect(first.isVisible()).toBe(true)

  first.page.crash()
  // The death of a page is told once by the browser and once by whoever wants to show it.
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
