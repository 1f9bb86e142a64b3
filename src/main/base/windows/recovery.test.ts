import { expect, test } from 'vitest'
import { decideRendererRecovery, RendererRecoveryPolicy } from './recovery'

test.each([
  [{ reason: 'crashed' }, 'recreate'],
  [{ reason: 'killed', exitCode: 9 }, 'recreate'],
  [{ reason: 'killed', exitCode: 0, crashed: true }, 'recreate'],
  [{ reason: 'killed', exitCode: 0 }, 'ignore'],
  [{ reason: 'clean-exit' }, 'ignore'],
  [{ reason: 'oom', attemptsInWindow: 3 }, 'give-up'],
  [{ reason: 'clean-exit', attemptsInWindow: 3 }, 'ignore'],
  [{ reason: 'crashed', appQuitting: true }, 'ignore'],
] as const)('a window lost with %o leads to the decision "%s"', (loss, decision) => {
  expect(decideRendererRecovery({ appQuitting: false, attemptsInWindow: 0, ...loss })).toBe(decision)
})

test('a window is recreated at most three times a minute', () => {
  let now = 0
  const policy = new RendererRecoveryPolicy(() => now)
  const ask = (at: number) => {
    now = at
    return policy.requestRecovery('oom', false)
  }
  expect([0, 20_000, 40_000, 59_999].map(ask)).toEqual(['recreate', 'recreate', 'recreate', 'give-up'])
  expect([60_000, 60_001].map(ask)).toEqual(['recreate', 'give-up'])
})
