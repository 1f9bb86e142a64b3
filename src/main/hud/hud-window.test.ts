import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { broadcastSessionSnapshot, type Host, initHost } from '../base/host'
import { clearHudNotice, showNotice, showNoticeGlobally, showNoticeInHud } from '../base/notices'
import { dismissHudSession, hudShouldShow, hudSnapshotFor } from '../base/session-view'
import { mainState } from '../base/state'
import { type FakeDesktop, fakeDisplay, installFakeDesktop } from '../base/testing/fake-desktop'
import type { FakeWindow } from '../base/testing/fake-windows'
import { sampleSession, sampleSnapshot } from '../base/testing/sample-snapshot'
import { hudPlacementRect, resetHudPlacement } from './hud-placement'
import { hideHud, hudWindowOptions, showHud } from './hud-window'

let desktop: FakeDesktop
let hud: FakeWindow

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  desktop = installFakeDesktop()
  initHost({ broadcastSessionSnapshot: vi.fn() } as Partial<Host> as Host)
  resetHudPlacement()
  hud = desktop.windows.create(hudWindowOptions('unknown'))
  mainState.hudWindow = hud
})
afterEach(() => {
  hideHud()
  vi.runAllTimers()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('the HUD stands above the bottom of the work area and grows around its middle for a long text', () => {
  vi.stubGlobal('process', { ...process, platform: 'darwin' })
  mainState.activeSession = sampleSession()
  showHud()
  expect(hud.isVisible()).toBe(true)
  expect(hud.bounds()).toEqual({ x: 858, y: 978, width: 204, height: 70 })

  mainState.activeSession = sampleSession({ state: 'error' })
  showHud()
  expect(hud.bounds()).toEqual({ x: 710, y: 978, width: 500, height: 70 })
})

test('a HUD that is cut out grows within its window once the page has drawn, and leaves nothing behind', async () => {
  vi.stubGlobal('process', { ...process, platform: 'linux' })
  const outline = () => {
    const [pill, tray] = hud.shape!
    return [pill!.x, pill!.width, tray !== undefined]
  }
  mainState.activeSession = sampleSession()
  showHud()
  expect(outline()).toEqual([148, 204, true])
  const setBounds = vi.spyOn(hud, 'setBounds')
  mainState.activeSession = sampleSession({ state: 'error' })
  showHud()
  expect(outline()).toEqual([148, 204, false])
  await vi.advanceTimersByTimeAsync(0)
  expect(outline()).toEqual([0, 500, false])
  hideHud()
  expect([hud.shape, setBounds.mock.calls]).toEqual([[], []])
})

test('a snapshot that changes nothing in the HUD moves nothing', () => {
  mainState.activeSession = sampleSession()
  showHud()
  const setBounds = vi.spyOn(hud, 'setBounds')
  const show = vi.spyOn(hud, 'showInactive')
  for (let count = 0; count < 5; count++) showHud()
  expect([setBounds.mock.calls, show.mock.calls]).toEqual([[], []])
})

test('on a display smaller than the HUD it takes the whole width', () => {
  const bounds = hudPlacementRect({ x: -300, y: 20, width: 300, height: 60 }, { width: 500, height: 70 })
  expect(bounds).toEqual({ x: -300, y: 20, width: 300, height: 60 })
})

test('the page has time for its exit, and a HUD wanted again meanwhile stays', () => {
  showHud()
  hideHud()
  expect([hud.isVisible(), hud.ignoresMouse]).toEqual([true, true])
  vi.advanceTimersByTime(300)
  showHud()
  vi.advanceTimersByTime(5000)
  expect([hud.isVisible(), hud.ignoresMouse]).toEqual([true, false])

  hideHud()
  vi.advanceTimersByTime(699)
  hideHud()
  expect(hud.isVisible()).toBe(true)
  vi.advanceTimersByTime(1)
  expect(hud.isVisible()).toBe(false)
})

test('the HUD follows the pointer to another display while it is shown, and then looks no more', () => {
  const left = fakeDisplay(1, { x: 0, y: 0, width: 1000, height: 800 })
  const right = fakeDisplay(2, { x: 1000, y: 0, width: 1000, height: 800 })
  desktop.screen.all = [left, right]
  showHud()
  desktop.screen.pointer = { x: 1500, y: 10 }
  vi.advanceTimersByTime(200)
  expect(hud.bounds().x).toBeGreaterThan(1000)

  hideHud()
  vi.advanceTimersByTime(700)
  expect(vi.getTimerCount()).toBe(0)
})

test('clicks go through a HUD that only shows a notice for all, and reach one with buttons', () => {
  showNoticeGlobally({ kind: 'success', message: 'Copied' })
  showHud()
  expect(hud.ignoresMouse).toBe(true)
  showNoticeInHud({ kind: 'error', message: 'Failed' })
  showHud()
  expect(hud.ignoresMouse).toBe(false)
})

test('a start shows at once, without what is left of the dictation before it', () => {
  const before = sampleSnapshot({
    partialText: 'old',
    hudNotice: { kind: 'info', message: 'old', presentation: 'hud' },
  })
  initHost({ broadcastSessionSnapshot: () => hudShouldShow(before) && showHud() } as Partial<Host> as Host)
  dismissHudSession('old')
  mainState.pendingHudSession = sampleSession({ state: 'starting', purpose: 'edit-selection' })
  broadcastSessionSnapshot()
  expect(hud.isVisible()).toBe(true)
  expect(hudSnapshotFor(before)).toMatchObject({
    activeSession: {
      captureBinding: 'pending',
      state: 'starting',
      purpose: 'edit-selection',
    },
    partialText: null,
    hudNotice: null,
  })
})

test('a dismissed session is over for the HUD alone', () => {
  const snapshot = sampleSnapshot({ activeSession: sampleSession({ state: 'inserting' }) })
  expect(hudShouldShow(snapshot)).toBe(true)
  dismissHudSession('session-1')
  expect(hudShouldShow(snapshot)).toBe(false)
  expect(hudSnapshotFor(snapshot).activeSession).toBeNull()
  expect(snapshot.activeSession).not.toBeNull()
})

test('a notice lasts by its kind of failure, and never takes time from the one after it', () => {
  showNotice({ kind: 'error', message: 'first', presentation: 'hud', category: 'auth', severity: 'terminal' })
  vi.advanceTimersByTime(2000)
  showNotice({ kind: 'error', message: 'second', presentation: 'hud', category: 'connection' })
  vi.advanceTimersByTime(2499)
  expect(mainState.hudNotice?.message).toBe('second')
  vi.advanceTimersByTime(1)
  expect(mainState.hudNotice).toBeNull()

  showNotice({ kind: 'info', message: 'third', presentation: 'hud' }, 1400)
  clearHudNotice()
  expect(vi.getTimerCount()).toBe(0)
})
