// Requests and results of two developer tools: replaying recordings, and testing the speech connection.

import { z } from 'zod'
import { outputModeSchema } from '../settings/schema'

const countSchema = z.int().nonnegative()
const timeSchema = countSchema.nullable()
const optionalTimeSchema = timeSchema.optional()
const delaySchema = z.int().min(0).max(5000).default(0)

/** Sends a stored recording through speech recognition again. */
export const replayAsrRequestSchema = z.object({
  sessionId: z.string(),
  kind: z.enum(['history', 'note']).default('history'),
  times: z.int().min(1).max(20).default(5),
  pace: z.enum(['realtime', 'fast']).default('realtime'),
  outputMode: outputModeSchema.default('correction'),
  /** The correct text of the recording. Its first characters are compared with the result of each run. */
  expectedText: z.string().default(''),
  createSessionDelayMs: delaySchema,
  speakAtMs: delaySchema,
  readyDelayMs: delaySchema,
  tailSilenceMs: delaySchema,
  useWarm: z.boolean().default(false),
})
export type ReplayAsrRequest = z.infer<typeof replayAsrRequestSchema>

export const replayAsrTraceSchema = z.object({
  replayStartedAt: optionalTimeSchema,
  replayAsrCallSentAt: optionalTimeSchema,
  replayRequestReceivedAt: optionalTimeSchema,
  replayAudioLoadedAt: optionalTimeSchema,
  wsConnectStartedAt: optionalTimeSchema,
  wsConnectedAt: optionalTimeSchema,
  startFrameSentAt: optionalTimeSchema,
  warmConnectedAt: optionalTimeSchema,
  warmAgeAtClaimMs: optionalTimeSchema,
  warmHit: z.boolean().optional(),
  warmHandleId: z.int().min(1).nullable().optional(),
})

export const replayAsrStartupSchema = z.object({
  prefixRetentionOk: z.boolean(),
  preRollOverflowed: z.boolean(),
  replaySampleConsistencyOk: z.boolean(),
  recordingBeforeReady: z.boolean(),
  createSessionMs: countSchema,
  preRollUsedMs: countSchema,
  expectedReplaySamples: countSchema,
  replayedSamples: countSchema,
  wsConnectedFromReplayStartMs: timeSchema,
  startFrameSentFromReplayStartMs: timeSchema,
  startFrameToReadyMs: timeSchema,
  readyToRecordingVisibleMs: timeSchema,
  asrReadyAtMs: timeSchema,
  asrReadyObservedAtMs: timeSchema,
  asrReadyObserverLagMs: timeSchema,
  recordingVisibleAtMs: timeSchema,
  trace: replayAsrTraceSchema.optional(),
})

export const replayAsrMetricsSchema = z.object({
  asrVisibleEventCount: z.number(),
  asrFinalEventCount: z.number(),
  sentenceBoundaryPrefixRetentionRate: z.number(),
  hudHistoryDropCount: z.number(),
  visibleConcatConsistency: z.number(),
  mainStateMappingConsistency: z.number(),
  throughputOk: z.boolean(),
  startup: replayAsrStartupSchema.optional(),
})

export const replayAsrRunSchema = z.object({
  sessionId: z.string().optional(),
  backendSessionId: z.string().nullable().optional(),
  elapsedMs: z.number(),
  finalText: z.string(),
  chars: z.number(),
  closeCode: z.number().nullable(),
  closeReason: z.string(),
  stopSent: z.boolean(),
  asrDoneSeen: z.boolean(),
  polishTerminalSeen: z.boolean(),
  error: z.string().nullable(),
  inputSamples: z.number(),
  inputDurationMs: z.number(),
  sourceSampleRate: z.number(),
  sourceChannels: z.number(),
  tailSilenceMs: z.number().default(0),
  audioSamplesGenerated: countSchema.default(0),
  audioSamplesOverflowed: countSchema.default(0),
  audioSamplesSent: countSchema.default(0),
  audioWireBytesSent: countSchema.optional(),
  uplinkCodec: z.string().optional(),
  metrics: replayAsrMetricsSchema.optional(),
})
export type ReplayAsrRun = z.infer<typeof replayAsrRunSchema>

export interface ReplayAsrReply {
  ok: boolean
  runs: { index: number; ok: boolean; error: string | null; result: ReplayAsrRun | null }[]
  audioPath: string
  times: number
}

/** Measures how long each step of connecting to the speech service takes. */
export const probeWsConnectRequestSchema = z.object({
  mode: z.enum(['tls-only', 'ws-upgrade']),
  label: z.string().max(200).optional(),
  timeoutMs: z.int().min(100).max(30_000).optional(),
})
export type ProbeWsConnectRequest = z.infer<typeof probeWsConnectRequestSchema>

export const probeWsConnectStagesSchema = z.object({
  probeStartedAt: countSchema,
  dnsResolvedAt: optionalTimeSchema,
  tcpConnectedAt: optionalTimeSchema,
  tlsHandshakeDoneAt: optionalTimeSchema,
  wsUpgradeDoneAt: optionalTimeSchema,
  probeDoneAt: optionalTimeSchema,
})
export type ProbeWsConnectStages = z.infer<typeof probeWsConnectStagesSchema>

export const probeWsConnectNetworkSchema = z.object({
  resolvedAddrs: z.array(z.string()),
  remoteAddr: z.string().nullable().optional(),
  host: z.string(),
  port: z.int().min(1).max(65_535),
  scheme: z.string(),
  tlsNegotiatedProtocol: z.string().nullable().optional(),
  tlsDetectionMethod: z.string().nullable().optional(),
})
export type ProbeWsConnectNetwork = z.infer<typeof probeWsConnectNetworkSchema>

export const probeWsConnectErrorSchema = z.object({ stage: z.string(), message: z.string() })
export type ProbeWsConnectError = z.infer<typeof probeWsConnectErrorSchema>

export interface ProbeWsConnectReply {
  probeId: string
  mode: ProbeWsConnectRequest['mode']
  label?: string | null
  wsUrl: string
  ok: boolean
  error?: ProbeWsConnectError | null
  stages: ProbeWsConnectStages
  network: ProbeWsConnectNetwork
}
