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

test('the HUD is placed above the bottom of the work area, and stays centred when a long text widens it', () => {
  vi.stubGlobal('process', { ...process, platform: 'darwin' })
  mainState.activeSession = sampleSession()
  showHud()
  expect(hud.isVisible()).toBe(true)
  expect(hud.bounds()).toEqual({ x: 858, y: 978, width: 204, height: 70 })

  mainState.activeSession = sampleSession({ state: 'error' })
  showHud()
  expect(hud.bounds()).toEqual({ x: 710, y: 978, width: 500, height: 70 })
})

test('a HUD that is cut out widens its outline once the page has drawn, and has an empty one when hidden', async () => {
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

test('a snapshot that changes nothing in the HUD does not move its window', () => {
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

test('the HUD is hidden after the exit animation of its page, unless it is shown again meanwhile', () => {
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

test('the visible HUD follows the pointer to another display, and a hidden one stops polling it', () => {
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

test('clicks go through a HUD with only a global notice, and reach a notice with buttons', () => {
  showNoticeGlobally({ kind: 'success', message: 'Copied' })
  showHud()
  expect(hud.ignoresMouse).toBe(true)
  showNoticeInHud({ kind: 'error', message: 'Failed' })
  showHud()
  expect(hud.ignoresMouse).toBe(false)
})

test('a new dictation is shown at once, without the text and notice of the previous one', () => {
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

test('a dismissed session disappears from the HUD, but stays in the snapshot', () => {
  const snapshot = sampleSnapshot({ activeSession: sampleSession({ state: 'inserting' }) })
  expect(hudShouldShow(snapshot)).toBe(true)
  dismissHudSession('session-1')
  expect(hudShouldShow(snapshot)).toBe(false)
  expect(hudSnapshotFor(snapshot).activeSession).toBeNull()
  expect(snapshot.activeSession).not.toBeNull()
})

test('a notice stays for the time of its category, and does not shorten the one after it', () => {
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
