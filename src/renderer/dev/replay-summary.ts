/*
 * Reduces a list of replay runs to one object of statistics: text lengths, mean time, close codes,
 * number of distinct texts and hits against a reference length. Failed runs are dropped first, so
 * no figure includes them. Metrics are optional per run; they are summarized separately over the
 * runs that have them.
 */
import type { ReplayAsrReply, ReplayAsrRun } from '#shared/dev/records'

export type ReplayRunRecord = ReplayAsrReply['runs'][number]

/** Statistics of the successful runs. `null` while there are none. */
export function summarizeReplayRuns(records: readonly ReplayRunRecord[], expectedChars: number) {
  const runs = records.flatMap(({ ok, result }) => (ok && result ? [result] : []))
  // Must come before the figures below: on an empty list the minimum and maximum would be infinite
  // and the means `NaN`.
  if (runs.length === 0) return null
  const chars = runs.map(run => run.chars)
  const most = Math.max(...chars)
  // An expected length of 0 means there is no reference, so the longest run sets it and at least
  // one run hits. Only lengths are compared: with a reference of 7, any text of 7 or more
  // characters is a hit.
  const truth = expectedChars || most
  const hits = chars.filter(count => count >= truth).length
  return {
    completed: runs.length,
    chars: { least: Math.min(...chars), mean: Math.round(sum(chars) / runs.length), most },
    meanElapsedMs: Math.round(sum(runs.map(run => run.elapsedMs)) / runs.length),
    closes: countedCloses(runs),
    variants: new Set(runs.map(run => run.finalText)).size,
    truth,
    /** Whether the expected text is known. If not, its length is assumed to be that of the longest result. */
    isTruthKnown: expectedChars > 0,
    hits,
    hitRate: Math.round((hits / runs.length) * 100),
    metrics: summarizeMetrics(runs),
  }
}

/**
 * Adds up the counts but keeps the lowest of each rate, so one bad run isn't averaged away. If no
 * metrics have a `startup`, its `every` flags are true, its `some` flags false and its maxima 0.
 */
function summarizeMetrics(runs: ReplayAsrRun[]) {
  const metrics = runs.flatMap(run => run.metrics ?? [])
  if (metrics.length === 0) return null
  const startups = metrics.flatMap(({ startup }) => startup ?? [])
  return {
    visibleEvents: sum(metrics.map(one => one.asrVisibleEventCount)),
    finalEvents: sum(metrics.map(one => one.asrFinalEventCount)),
    historyDrops: sum(metrics.map(one => one.hudHistoryDropCount)),
    prefixRetention: Math.min(...metrics.map(one => one.sentenceBoundaryPrefixRetentionRate)),
    concatConsistency: Math.min(...metrics.map(one => one.visibleConcatConsistency)),
    mappingConsistency: Math.min(...metrics.map(one => one.mainStateMappingConsistency)),
    isThroughputOk: metrics.every(one => one.throughputOk),
    startup: {
      isPrefixKept: startups.every(one => one.prefixRetentionOk),
      preRollMs: Math.max(0, ...startups.map(one => one.preRollUsedMs)),
      hasOverflowed: startups.some(one => one.preRollOverflowed),
      recordedBeforeReady: startups.some(one => one.recordingBeforeReady),
      areSamplesConsistent: startups.every(one => one.replaySampleConsistencyOk),
      replayedSamples: Math.max(0, ...startups.map(one => one.replayedSamples)),
      expectedSamples: Math.max(0, ...startups.map(one => one.expectedReplaySamples)),
    },
  }
}

/** How often the speech recognition's connection was closed with each code, such as "1000×4 1006×1". */
function countedCloses(runs: ReplayAsrRun[]): string {
  // A `Map` keeps insertion order, so codes appear as first met: 1000, 1000, 1006 gives "1000×2
  // 1006×1". A missing code is counted too, under `null`.
  const counts = new Map<number | null, number>()
  for (const { closeCode } of runs) counts.set(closeCode, (counts.get(closeCode) ?? 0) + 1)
  return [...counts].map(([code, count]) => `${code}×${count}`).join(' ')
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}
