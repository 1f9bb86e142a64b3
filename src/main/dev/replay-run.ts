/*
 * Performs one replay from sign-in check to finished metrics. It claims a stream opened in advance
 * if there is one, creates a speech session, starts an observer and asks the runtime program to
 * play the file. The reply of that program and the events seen by the observer are then merged
 * into one record. A failure is passed on to the caller after a claimed stream has been given up.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import type { ReplayAsrRequest, ReplayAsrRun } from '#shared/dev/records'
import type { ReplayReply, ReplayRequest } from '#shared/runtime/requests'
import type { AuthStore } from '../backend/auth-store'
import type { PrewarmedAsrSession } from '../base/dictation-records'
import { endsWithin } from '../base/ends-within'
import { mt } from '../base/language'
import { readSessionIdClaim } from '../base/token-claims'
import { type RealtimeAsrSession, replayStreamOf, SPEECH_CODEC } from '../dictation/backend/realtime-session'
import type { RuntimeClient } from '../runtime/client'
import { computeReplayTimingMetrics, computeReplayVisibleMetrics } from './replay-metrics'
import { observeReplay, type ReplayObserver } from './replay-observer'

/** Longest wait for the close event of the speech stream, which may come after the response. */
const CLOSE_LIMIT_MS = 1_000

export interface ReplayRunServices {
  /**
   * `on` feeds the observer, `replayAsr` plays the file, and `warmDropWs` gives up a claimed
   * stream.
   */
  runtime: Pick<RuntimeClient, 'on' | 'replayAsr' | 'warmDropWs'>
  signIn: Pick<AuthStore, 'read'>
  createAsrSession(): Promise<RealtimeAsrSession>
}

interface ReplayRunOptions {
  request: ReplayAsrRequest
  filePath: string
  language: string
  /**
   * Takes the speech session that was opened in advance. Resolves to `null` when none fits, or none is
   * wanted.
   */
  claimWarmSession(): Promise<PrewarmedAsrSession | null>
}

/** Replays the recording once, over the speech stream that was opened in advance or else over a new one. */
export async function replayOnce(
  services: ReplayRunServices,
  { request, filePath, language, claimWarmSession }: ReplayRunOptions,
): Promise<ReplayAsrRun> {
  const { runtime, signIn, createAsrSession } = services
  if (!(await signIn.read()).accessToken) throw new Error(mt('请先登录'))
  // Taken before the delay, so `createSessionMs` covers the requested delay, the claim and the
  // creation of the session.
  const begunAt = Date.now()
  await delay(request.createSessionDelayMs)
  const warm = await claimWarmSession()
  // A claimed session may have no handle. It is then replayed like a run without one, and there is
  // nothing to drop on failure.
  const warmHandleId = warm?.warmHandleId ?? null
  // Starts right after the claim, so that a failure in creating the session, in the codec check or
  // in the replay itself also drops the claimed stream.
  try {
    const session = await createAsrSession()
    if (session.audio.codec !== SPEECH_CODEC) {
      throw new Error(`unsupported ASR codec: ${session.audio.codec}`)
    }
    // A fresh id for each run lets the observer tell its events from those of other runs and of a
    // live dictation.
    const sessionId = `replay-${randomUUID()}`
    // Must come before `play`, since the runtime program can send events before it replies.
    const observer = observeReplay(runtime, sessionId)
    const { pace, outputMode, speakAtMs, readyDelayMs, tailSilenceMs } = request
    // `warmHandleId` is left out entirely when there is none: spreading `false` adds no property.
    const played = await play(runtime, observer, {
      ...replayStreamOf(session),
      ...{ sessionId, filePath, language, pace, outputMode, speakAtMs, readyDelayMs, tailSilenceMs },
      ...(warmHandleId !== null && { warmHandleId }),
    })
    const createSessionMs = observer.startedAt - begunAt
    return {
      ...played.reply,
      sessionId: played.reply.sessionId ?? sessionId,
      backendSessionId: readSessionIdClaim(session.session_token),
      metrics: metricsOf(request, observer, { ...played, createSessionMs, warm }),
    }
  } catch (error) {
    // Close the speech stream that was opened in advance: nothing else will use it.
    if (warmHandleId !== null) void runtime.warmDropWs(warmHandleId)
    throw error
  }
}

async function play(
  runtime: ReplayRunServices['runtime'],
  observer: ReplayObserver,
  request: ReplayRequest,
): Promise<{ calledAt: number; reply: ReplayReply }> {
  const calledAt = Date.now()
  try {
    const reply = await runtime.replayAsr(request)
    // The observer still listens during this wait, so events that arrive after the reply are
    // counted too.
    await endsWithin(CLOSE_LIMIT_MS, observer.closed)
    return { calledAt, reply }
  } finally {
    // Also runs when the request fails, so that no listeners pile up on the shared runtime client
    // over several runs.
    observer.stop()
  }
}

interface PlayedRun {
  calledAt: number
  reply: ReplayReply
  createSessionMs: number
  warm: PrewarmedAsrSession | null
}

function metricsOf(
  { expectedText, speakAtMs }: ReplayAsrRequest,
  { startedAt, seen }: ReplayObserver,
  { calledAt, reply, createSessionMs, warm }: PlayedRun,
): ReplayAsrRun['metrics'] {
  // Read after `play` has ended, when the listeners are gone and the numbers no longer change.
  const { visible, finalEventCount, lastReady, times } = seen()
  const samples = {
    generated: reply.audioSamplesGenerated,
    overflowed: reply.audioSamplesOverflowed,
    sent: reply.audioSamplesSent,
  }
  const { finalText } = reply
  const warmHandleId = warm?.warmHandleId ?? null
  const warmConnectedAt = warm?.wsAcceptedAt ?? null
  // `startedAt` and `calledAt` are clock times here, whereas the startup metrics count from the
  // start of the replay. A warm hit needs both a handle and the reply's word that it was adopted.
  // The warm age runs up to `startedAt`: a stream accepted at 1,000 with a start at 4,500 has an
  // age of 3,500.
  const trace = {
    replayStartedAt: startedAt,
    replayAsrCallSentAt: calledAt,
    replayRequestReceivedAt: reply.replayRequestReceivedAt,
    replayAudioLoadedAt: reply.replayAudioLoadedAt,
    wsConnectStartedAt: reply.wsConnectStartedAt,
    wsConnectedAt: lastReady?.wsConnectedAt,
    startFrameSentAt: lastReady?.startFrameSentAt,
    warmHit: warmHandleId !== null && reply.warmAdopted,
    warmHandleId,
    warmConnectedAt,
    warmAgeAtClaimMs: warmConnectedAt === null ? null : Math.max(0, startedAt - warmConnectedAt),
  }
  return {
    ...computeReplayVisibleMetrics(visible, finalEventCount),
    startup: {
      ...computeReplayTimingMetrics({ expectedText, finalText, createSessionMs, times, speakAtMs, samples }),
      trace,
    },
  }
}
