import { z } from 'zod'

const optionalNumber = z.number().optional().catch(undefined)
const optionalFlag = z.boolean().optional().catch(undefined)

/** The back end's answer to a request for a speech session. Field names are those of the protocol. */
export const realtimeAsrSessionSchema = z.object({
  session_token: z.string().min(1),
  ws_url: z.string().min(1),
  /** Seconds until the token no longer opens a stream. */
  expires_in: z.number(),
  audio: z.object({
    codec: z.string(),
    sample_rate: z.number(),
    channels: z.number(),
    frame_ms: z.number(),
  }),
  limits: z.object({ max_session_seconds: optionalNumber }).optional().catch(undefined),
  protocol: z
    .object({
      /** The back end supports the persistent channel: one connection for all dictations. */
      channel: optionalFlag,
      channel_url: z.string().optional().catch(undefined),
      channel_ping_interval_sec: optionalNumber,
      channel_reconnect_jitter_ms: optionalNumber,
      /** The back end sends an event when the stream is ready for sound. */
      ready_event: optionalFlag,
      opus_uplink: optionalFlag,
      warm_claim_deadline_ms: optionalNumber,
      warm_ready_max_age_ms: optionalNumber,
    })
    .optional()
    .catch(undefined),
})
export type RealtimeAsrSession = z.infer<typeof realtimeAsrSessionSchema>

/** The only sound format that the runtime program sends. */
export const SPEECH_CODEC = 'pcm_s16le'

export function opusUplinkEnabled({ protocol }: Pick<RealtimeAsrSession, 'protocol'>): boolean {
  return process.env.NUV_DISABLE_OPUS_UPLINK !== '1' && protocol?.opus_uplink === true
}

/** The part of a speech session that the runtime program needs to send a stored recording to the back end. */
export function replayStreamOf(session: RealtimeAsrSession) {
  const { session_token: sessionToken, ws_url: wsUrl, audio, protocol } = session
  return {
    sessionToken,
    wsUrl,
    targetSampleRate: audio.sample_rate,
    targetChannels: audio.channels,
    frameMs: audio.frame_ms,
    serverReadyEvent: protocol?.ready_event === true,
    opusUplink: opusUplinkEnabled(session),
  }
}
