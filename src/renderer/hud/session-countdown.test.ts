import { expect, test } from 'vitest'
import { sessionCountdown } from './session-countdown'

const START = Date.parse('2026-01-01T09:00:00.000Z')
const session = { startedAt: '2026-01-01T09:00:00.000Z', maxSessionSeconds: 60 }

test.each([
  [0, { phase: 'before-warning', changesAt: START + 40_000 }],
  [39_999, { phase: 'before-warning', changesAt: START + 40_000 }],
  [40_000, { phase: 'countdown', seconds: 20, changesAt: START + 41_000 }],
  [48_500, { phase: 'countdown', seconds: 12, changesAt: START + 49_000 }],
  [49_999, { phase: 'countdown', seconds: 11, changesAt: START + 50_000 }],
  [50_000, { phase: 'ending', changesAt: null }],
  [70_000, { phase: 'ending', changesAt: null }],
])('the countdown %i ms after the start of a dictation that may last a minute', (elapsed, countdown) => {
  expect(sessionCountdown(session, START + elapsed)).toEqual(countdown)
})

test.each([
  ['no session', null],
  ['no limit', { startedAt: session.startedAt }],
  ['no readable start', { startedAt: 'soon', maxSessionSeconds: 60 }],
])('there is no countdown with %s', (_, source) => {
  expect(sessionCountdown(source, START).phase).toBe('unlimited')
})
