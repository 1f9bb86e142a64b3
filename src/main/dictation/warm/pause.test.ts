import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PowerEvent } from '#desktop/contract'
import { type FakeDesktop, installFakeDesktop } from '../../base/testing/fake-desktop'
import { createWarmPauseController, WARM_IDLE_PAUSE_MS, type WarmPauseController } from './pause'

const state = { isRunning: true, isDictating: false, holdsSlot: false, isChannel: false, delay: 0 }
const dropWarm = vi.fn()
const refillWarm = vi.fn()
let desktop: FakeDesktop
let pause: WarmPauseController
let stopListening: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  Object.assign(state, { isRunning: true, isDictating: false, holdsSlot: false, isChannel: false, delay: 0 })
  pause = createWarmPauseController({
    isManagerRunning: () => state.isRunning,
    isRuntimeReady: () => true,
    isDictationActive: () => state.isDictating,
    isForegroundHoldingAsrSlot: () => state.holdsSlot,
    dropWarm,
    keepWhileIdle: () => state.isChannel,
    resumeDelayMs: () => state.delay,
    refillWarm,
  })
  desktop = installFakeDesktop()
  stopListening = pause.installPowerListeners(desktop.power)
  pause.managerStarted(true)
})
afterEach(() => {
  stopListening()
  expect(desktop.powerEvents.eventNames()).toEqual([])
  vi.useRealTimers()
  vi.restoreAllMocks()
})
const tell = (...events: PowerEvent[]) => {
  for (const event of events) desktop.powerEvents.emit(event)
}

test('a prepared session is dropped after half an hour without activity, and replaced when the user returns', () => {
  state.isDictating = true
  vi.advanceTimersByTime(WARM_IDLE_PAUSE_MS)
  expect(pause.shouldMaintain()).toBe(true)
  state.isDictating = false
  vi.advanceTimersByTime(3 * WARM_IDLE_PAUSE_MS)
  expect(dropWarm).toHaveBeenCalledOnce()
  expect(pause.shouldMaintain()).toBe(false)

  pause.dictationStarted()
  expect([pause.shouldMaintain(), refillWarm.mock.calls.length]).toEqual([true, 0])
  vi.advanceTimersByTime(WARM_IDLE_PAUSE_MS)
  pause.noteUserActivity()
  expect(refillWarm).toHaveBeenCalledOnce()
})

test('the persistent channel stays open however long the user is idle', () => {
  state.isChannel = true
  vi.advanceTimersByTime(5 * WARM_IDLE_PAUSE_MS)
  expect(dropWarm).not.toHaveBeenCalled()
})

test('if the computer was locked and suspended, the pause ends when both are over', () => {
  tell('lock-screen', 'suspend', 'unlock-screen')
  expect(dropWarm).toHaveBeenCalledOnce()
  pause.managerStarted(false)
  expect([pause.isPaused(), refillWarm.mock.calls.length]).toEqual([true, 0])
  tell('resume')
  expect([pause.isPaused(), refillWarm.mock.calls.length]).toEqual([false, 1])
})

test.each<[string, () => void, number]>([
  ['by itself after its delay', () => vi.advanceTimersByTime(1_500), 1],
  ['at once for a user who is there', () => pause.noteUserActivity(), 1],
  ['not when the screen is locked again', () => tell('lock-screen'), 0],
  [
    'not when the manager has stopped',
    () => {
      state.isRunning = false
      pause.managerStopped()
    },
    0,
  ],
])('after an unlock the session is prepared again %s', (_, next, refills) => {
  state.delay = 1_500
  tell('lock-screen', 'unlock-screen')
  expect([pause.shouldMaintain(), refillWarm.mock.calls.length]).toEqual([false, 0])
  next()
  vi.advanceTimersByTime(5_000)
  expect(refillWarm).toHaveBeenCalledTimes(refills)
})
