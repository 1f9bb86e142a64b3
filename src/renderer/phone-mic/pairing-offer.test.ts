/*
 * Runs `offerPairing` with a mocked API and a real reducer store. The fake timers also replace the
 * clock, so the expiry times made here and the waits computed from them agree, and minutes pass at
 * once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PhoneMicPairingResult } from '#shared/phone-mic/requests'
import { createReducerStore } from '../base/useReducerStore'
import { NO_PAIRING, offerPairing, pairingReducer } from './pairing-offer'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const codeFor = (seconds: number): PhoneMicPairingResult => {
  // In seconds, as `offerPairing` multiplies it by 1000 before comparing it with `Date.now()`.
  const expiresAt = Date.now() / 1000 + seconds
  return { ok: true, pairing: { url: 'nuv://pair', code: '1', expiresAt } }
}

function offer(answer: () => Promise<PhoneMicPairingResult>) {
  const api = { phoneMicStartPairing: vi.fn(answer), phoneMicCancelPairing: vi.fn(async () => {}) }
  const store = createReducerStore(NO_PAIRING, pairingReducer)
  return { api, store, stop: offerPairing(api, store) }
}

// The third value is the wait before the second request. A code of 300 s gives 300,000 - 10,000 =
// 290,000 ms. One of 20 s would give 10,000 ms, but the minimum of 15,000 ms applies, as it does
// after failures.
test.each([
  ['that lives for 5 minutes, 10 s before its end', async () => codeFor(300), 290_000, 'ready'],
  ['that is almost over, not at once', async () => codeFor(20), 15_000, 'ready'],
  ['that was refused', async () => ({ ok: false, reason: 'not_listening' }) as const, 15_000, 'failed'],
  ['that could not be asked for', () => Promise.reject(new Error('gone')), 15_000, 'failed'],
])('a new pairing code follows one %s', async (_name, answer, pause, status) => {
  const { api, store, stop } = offer(answer)
  await vi.advanceTimersByTimeAsync(pause - 1)
  expect(store.read().status).toBe(status)
  expect(api.phoneMicStartPairing).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(1)
  expect(api.phoneMicStartPairing).toHaveBeenCalledTimes(2)
  stop()
  // Ten minutes without another request show that `stop` ended the renewals.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(api.phoneMicStartPairing).toHaveBeenCalledTimes(2)
  expect(api.phoneMicCancelPairing).toHaveBeenCalledOnce()
})

test('a pairing code that expired while the computer slept is soon replaced', async () => {
  const { api, stop } = offer(async () => codeFor(300))
  await vi.advanceTimersByTimeAsync(1_000)
  // Moves the clock by an hour without firing timers, like sleep. The check that is due 15 s after
  // the start then finds the renewal overdue.
  vi.setSystemTime(Date.now() + 3_600_000)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(api.phoneMicStartPairing).toHaveBeenCalledTimes(2)
  stop()
})

test('a pairing code that arrives after its offer has ended does not replace the next one', async () => {
  // Holds back each answer until the test releases it, so that the first can arrive during the
  // second offer.
  const answers: (() => void)[] = []
  const answer = () =>
    new Promise<PhoneMicPairingResult>(resolve => answers.push(() => resolve(codeFor(300))))
  const { api, store, stop } = offer(answer)
  stop()
  const stopNext = offerPairing(api, store)
  answers[0]!()
  // Advancing by 0 ms lets the pending promise callbacks run.
  await vi.advanceTimersByTimeAsync(0)
  expect(store.read()).toMatchObject({ status: 'loading', requestId: 2 })
  answers[1]!()
  await vi.advanceTimersByTimeAsync(0)
  expect(store.read()).toMatchObject({ status: 'ready', requestId: 2 })
  stopNext()
})
