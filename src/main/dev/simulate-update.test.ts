import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { updateInfoSchema } from '#shared/updates/records'
import { type Host, initHost } from '../base/host'
import { updateSimulation } from './simulate-update'

const real = updateInfoSchema.parse({ state: 'downloaded', version: '2.0.0', progress: 100 })
let shown: string[]
let state = real
const simulateUpdateState = updateSimulation({
  getState: () => state,
  replaceState(next) {
    state = next
  },
})

beforeEach(() => {
  vi.useFakeTimers()
  shown = []
  initHost({ broadcastSnapshot: async () => void shown.push(state.state) } as unknown as Host)
})
afterEach(() => void vi.useRealTimers())

test('after several simulated updates in a row, the real state is restored', async () => {
  await simulateUpdateState('force-upgrade')
  expect(state.updateRequired).toBe(true)
  await vi.advanceTimersByTimeAsync(10_000)

  const simulating = simulateUpdateState('error')
  await vi.advanceTimersByTimeAsync(79)
  expect(shown).toEqual(['available', 'idle'])
  await vi.advanceTimersByTimeAsync(1)
  await simulating
  await vi.advanceTimersByTimeAsync(14_999)
  expect(state).toMatchObject({ state: 'error', updateRequired: false })
  await vi.advanceTimersByTimeAsync(1)
  expect(state).toBe(real)
  expect(shown).toEqual(['available', 'idle', 'error', 'downloaded'])
})
