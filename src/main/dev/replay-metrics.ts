// Measures how the text of a replayed recording was shown, how long its start took, and whether all audio was
// sent.
import type { z } from 'zod'
import type { replayAsrMetricsSchema, replayAsrStartupSchema } from '#shared/dev/records'
import type { WireEvents } from '#shared/runtime/events'
import { applyPartialTextUpdate, type ProjectedSession } from '../dictation/session-projection'
import type { StartupTimes } from './startup-projection'

export type VisibleEvent = WireEvents['asr-visible']
/**
 * The caller adds `startup`, which comes from the timing metrics.
 */
type VisibleMetrics = Omit<z.infer<typeof replayAsrMetricsSchema>, 'startup'>
type TimingMetrics = Omit<z.infer<typeof replayAsrStartupSchema>, 'trace'>

/** The final text has to begin with this many characters of the expected one. */
const PREFIX_LENGTH = 4

/**
 * An empty replay scores 0 for the two consistency rates but 100 for retention, because no
 * sentence boundary means nothing was lost. `throughputOk` needs at least one visible event, and
 * no fewer visible events than final ones.
 */
export function computeReplayVisibleMetrics(events: VisibleEvent[], finalEventCount: number): VisibleMetrics {
  const total = events.length
  const whole = events.filter(event => event.visibleText === event.committedText + event.partialText)
  const shown = replayMainStateMatches(events).filter(Boolean)
  const boundaries = sentenceBoundaries(events)
  const retained = boundaries.filter(Boolean)
  return {
    asrVisibleEventCount: total,
    asrFinalEventCount: finalEventCount,
    sentenceBoundaryPrefixRetentionRate: boundaries.length
      ? percentOf(retained.length, boundaries.length)
      : 100,
    hudHistoryDropCount: boundaries.length - retained.length,
    visibleConcatConsistency: total ? percentOf(whole.length, total) : 0,
    mainStateMappingConsistency: total ? percentOf(shown.length, total) : 0,
    throughputOk: total > 0 && total >= finalEventCount,
  }
}

/** For each sentence that begins after a finished one, whether the text before it stayed visible. */
function sentenceBoundaries(events: VisibleEvent[]): boolean[] {
  const boundaries: boolean[] = []
  let committed: string | null = null
  for (const { visibleText, partialText, committedText } of events) {
    // An empty partial text marks a finished sentence. If the committed text is empty too, the
    // event is skipped and an earlier committed text stays remembered.
    if (!partialText) {
      if (committedText) committed = committedText
    } else if (committed !== null) {
      // Compares with the committed text remembered from before, not with the one in this event.
      // After 'We meet.', a visible 'We meet.At' counts as kept and 'Bring' as dropped.
      boundaries.push(visibleText.startsWith(committed))
      // Later partial texts of the same sentence must not count as further boundaries, so nothing
      // is compared until another text is committed.
      committed = null
    }
  }
  return boundaries
}

/** For each event of a replay, whether a running dictation would show exactly the texts in it. */
export function replayMainStateMatches(events: VisibleEvent[]): boolean[] {
  // One state is carried through the whole list, so the events must be in the order in which they
  // arrived.
  const state: ProjectedSession<{ sessionId: string; state: 'recording' }> = {
    activeSession: null,
    activePartialText: null,
    activePartialRawText: null,
  }
  return events.map(event => {
    state.activeSession = { sessionId: event.sessionId, state: 'recording' }
    applyPartialTextUpdate(state, event)
    // Both texts must match: the full visible text and the partial text alone.
    return state.activePartialText === event.visibleText && state.activePartialRawText === event.partialText
  })
}

interface ReplayedStart {
  expectedText: string
  finalText: string
  createSessionMs: number
  times: StartupTimes
  speakAtMs: number
  samples: { generated: number; overflowed: number; sent: number }
}

export function computeReplayTimingMetrics({
  expectedText,
  finalText,
  createSessionMs,
  times,
  speakAtMs,
  samples,
}: ReplayedStart): TimingMetrics {
  const { wsConnectedAtMs, startFrameSentAtMs, asrReadyAtMs, recordingVisibleAtMs } = times
  // Without a separate observation time the ready time stands in, which makes the observer lag 0.
  // If ready never came either, both stay `null`.
  const asrReadyObservedAtMs = times.asrReadyObservedAtMs ?? asrReadyAtMs
  const expectedReplaySamples = Math.max(0, samples.generated - samples.overflowed)
  // `between` turns negative spans into 0, so `recordingBeforeReady` compares the raw times. With
  // recording visible at 800 and ready at 900, `readyToRecordingVisibleMs` is 0 and the flag is
  // true. `preRollUsedMs` is 0 both when speech began after ready and when a time is missing.
  return {
    prefixRetentionOk: keepsTextPrefix(expectedText, finalText),
    createSessionMs: Math.max(0, Math.trunc(createSessionMs)),
    wsConnectedFromReplayStartMs: wsConnectedAtMs,
    startFrameSentFromReplayStartMs: startFrameSentAtMs,
    startFrameToReadyMs: between(startFrameSentAtMs, asrReadyAtMs),
    readyToRecordingVisibleMs: between(asrReadyAtMs, recordingVisibleAtMs),
    preRollUsedMs: between(speakAtMs, asrReadyAtMs) ?? 0,
    preRollOverflowed: samples.overflowed > 0,
    replaySampleConsistencyOk: samples.sent === expectedReplaySamples,
    expectedReplaySamples,
    replayedSamples: samples.sent,
    recordingBeforeReady:
      recordingVisibleAtMs !== null && asrReadyAtMs !== null && recordingVisibleAtMs < asrReadyAtMs,
    asrReadyAtMs,
    asrReadyObservedAtMs,
    asrReadyObserverLagMs: between(asrReadyAtMs, asrReadyObservedAtMs),
    recordingVisibleAtMs,
  }
}

/** Returns the time between two events. `null` unless both have happened. */
function between(earlier: number | null, later: number | null): number | null {
  return earlier === null || later === null ? null : Math.max(0, later - earlier)
}

/**
 * `whole` must not be 0, which the callers check first. The result is a whole number: 1 of 3 gives
 * 33.
 */
function percentOf(part: number, whole: number): number {
  return Math.round((part / whole) * 100)
}

function keepsTextPrefix(expectedText: string, finalText: string): boolean {
  const [expected, final] = [expectedText, finalText].map(text => text.replace(/\s/g, ''))
  // An expected text shorter than the limit is compared in full, and an empty one matches any
  // final text.
  return final!.startsWith(expected!.slice(0, PREFIX_LENGTH))
}
