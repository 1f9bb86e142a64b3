/*
 * Feeds three successful runs and a failed one to `summarizeReplayRuns`, and checks the statistics
 * with and without a reference length.
 */
import { expect, test } from 'vitest'
import { type ReplayAsrRun, replayAsrRunSchema } from '#shared/dev/records'
import { type ReplayRunRecord, summarizeReplayRuns } from './replay-summary'

/**
 * Runs 0 to 2 take 100, 200 and 300 ms, a mean of 200. `more` is spread last so that it can
 * override any default.
 */
const run = (index: number, finalText: string, more: Partial<ReplayAsrRun> = {}): ReplayRunRecord => {
  const counts = { inputSamples: 0, inputDurationMs: 0, sourceSampleRate: 16_000, sourceChannels: 1 }
  const ending = { stopSent: true, asrDoneSeen: true, polishTerminalSeen: true, closeReason: '', error: null }
  const result = { finalText, chars: finalText.length, elapsedMs: 100 * (index + 1), closeCode: 1000 }
  return {
    index,
    ok: true,
    error: null,
    result: replayAsrRunSchema.parse({ ...counts, ...ending, ...result, ...more }),
  }
}
const failed: ReplayRunRecord = { index: 3, ok: false, error: 'refused', result: null }
const records = [run(0, 'we meet'), run(1, 'we meet at'), run(2, 'we', { closeCode: 1006 }), failed]

test('the runs are compared with the reference text, or with the longest run if there is none', () => {
  // The lengths are 7, 10 and 2: the mean of 19/3 rounds to 6, and two of three reach 7, which
  // makes 67%.
  expect(summarizeReplayRuns(records, 7)).toMatchObject({
    completed: 3,
    chars: { least: 2, mean: 6, most: 10 },
    meanElapsedMs: 200,
    closes: '1000×2 1006×1',
    variants: 3,
    isTruthKnown: true,
    hits: 2,
    hitRate: 67,
    metrics: null,
  })
  // Without a reference, the longest run sets it to 10, and only that run reaches it.
  expect(summarizeReplayRuns(records, 0)).toMatchObject({ truth: 10, isTruthKnown: false, hits: 1 })
  expect(summarizeReplayRuns([failed], 7)).toBeNull()
})
