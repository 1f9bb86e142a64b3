import { afterEach, describe, expect, test, vi } from 'vitest'
import {
  advanceSessionLifecycle,
  assertCurrentLifecycle,
  backendSessionIdFor,
  isSessionSuperseded,
  queuePendingStop,
  sessionLifecycleSignal,
  setQueuedStopListener,
} from './session-lifecycle'
import { mainState } from './state'

afterEach(() => {
  mainState.activeBackendSession = null
  setQueuedStopListener(null)
})

describe('session lifecycle', () => {
  test('a newer lifecycle aborts the signal of the older and refuses its work', () => {
    const token = advanceSessionLifecycle()
    const signal = sessionLifecycleSignal()
    expect(() => assertCurrentLifecycle(token)).not.toThrow()

    advanceSessionLifecycle()

    expect(signal.aborted).toBe(true)
    expect(isSessionSuperseded(signal.reason)).toBe(true)
    expect(sessionLifecycleSignal().aborted).toBe(false)
    expect(() => assertCurrentLifecycle(token)).toThrow('Session lifecycle superseded')
  })

  test('a queued stop remembers the lifecycle it was asked in and wakes the listener', () => {
    const listener = vi.fn()
    setQueuedStopListener(listener)
    const token = advanceSessionLifecycle()

    const stop = queuePendingStop('click', 'hotkey-press', { returnFocusAfterCommit: true })

    expect(stop).toMatchObject({ lifecycleToken: token, returnFocusAfterCommit: true })
    expect(mainState.queuedPendingStopTrigger).toBe(stop)
    expect(listener).toHaveBeenCalledWith(stop)
  })

  test('only its own session finds a back-end id', () => {
    mainState.activeBackendSession = { sessionId: 'a', backendSessionId: 'backend-a' }
    expect([backendSessionIdFor('a'), backendSessionIdFor('b')]).toEqual(['backend-a', null])
  })
})
