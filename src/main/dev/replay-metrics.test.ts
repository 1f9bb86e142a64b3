/*
 * Checks the two measuring functions with hand-made input: a list of visible-text events for one,
 * a set of start times and sample counts for the other. Expected values are worked out by hand
 * from that input, so a change to rounding or clamping shows up here.
 */
import { expect, test } from 'vitest'
import { computeReplayTimingMetrics, computeReplayVisibleMetrics } from './replay-metrics'

const seen = (committedText: string, partialText: string, visibleText = committedText + partialText) => ({
  sessionId: 'replay-1',
  visibleText,
  partialText,
  committedText,
})

test('a sentence that disappears when the next one begins is counted', () => {
  // Two sentences follow a finished one. 'At' keeps 'We meet.' in view, while 'Bring' replaces the
  // earlier text, so retention is 1 of 2. That last event is also the one whose visible text isn't
  // committed plus partial: 4 of 5 gives 80.
  const events = [
    seen('', 'We me'),
    seen('We meet.', ''),
    seen('We meet.', 'At'),
    seen('We meet. At three.', ''),
    seen('We meet. At three.', 'Bring', 'Bring'),
  ]
  expect(computeReplayVisibleMetrics(events, 2)).toEqual({
    asrVisibleEventCount: 5,
    asrFinalEventCount: 2,
    sentenceBoundaryPrefixRetentionRate: 50,
    hudHistoryDropCount: 1,
    visibleConcatConsistency: 80,
    mainStateMappingConsistency: 100,
    throughputOk: true,
  })
})

test('a replay without any visible text gets bad results', () => {
  expect(computeReplayVisibleMetrics([], 0)).toMatchObject({
    sentenceBoundaryPrefixRetentionRate: 100,
    visibleConcatConsistency: 0,
    mainStateMappingConsistency: 0,
    throughputOk: false,
  })
})

const run = {
  expectedText: '',
  finalText: 'We meet at three.',
  createSessionMs: 40.7,
  times: {
    wsConnectedAtMs: 300,
    startFrameSentAtMs: 310,
    asrReadyAtMs: 900,
    asrReadyObservedAtMs: 905,
    recordingVisibleAtMs: 1_400,
  },
  speakAtMs: 300,
  samples: { generated: 100, overflowed: 4, sent: 96 },
}

test('the steps of a start are timed, and lost audio is reported', () => {
  expect(computeReplayTimingMetrics(run)).toMatchObject({
    createSessionMs: 40,
    startFrameToReadyMs: 590,
    readyToRecordingVisibleMs: 500,
    asrReadyObserverLagMs: 5,
    preRollUsedMs: 600,
    preRollOverflowed: true,
    expectedReplaySamples: 96,
    replaySampleConsistencyOk: true,
    recordingBeforeReady: false,
  })
  // Speech at 950 comes after ready at 900, and the difference of -50 is raised to 0.
  expect(computeReplayTimingMetrics({ ...run, speakAtMs: 950 }).preRollUsedMs).toBe(0)
})

// Whitespace is removed first, so 'W e  m eek' is compared as 'Weme'.
test.each([
  [' ', true],
  ['W e  m eek', true],
  ['We', true],
  ['Me meet', false],
])('the text begins like the expected "%s": %s', (expectedText, isKept) =>
  expect(computeReplayTimingMetrics({ ...run, expectedText }).prefixRetentionOk).toBe(isKept),
)
