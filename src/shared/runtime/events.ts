// All events that the runtime program sends to the main process, each as one line of JSON. The schemas have
// the field names of these lines and transform them into the names that the main process uses.
import { z } from 'zod'
import { phoneMicDeviceKindSchema } from '../phone-mic/records'

const text = z.string().min(1)
const optionalText = text.optional().catch(undefined)
const anything = z.unknown().optional()
const time = z.number().nullable().default(null)
const details = z.record(z.string(), z.unknown()).optional().catch(undefined)

/** Events that the main process handles where it starts the program. Features don't get them. */
export const controlEventSchema = z.discriminatedUnion('event', [
  z.object({ event: z.literal('runtime-ready'), port: z.int().positive(), version: z.string() }),
  z.object({ event: z.literal('runtime-log'), level: z.string(), message: z.string() }),
])

/** An event of the dictation whose session id is `sid`. The last event of a dictation is `ws-close`. */
function ofSession<Shape extends z.ZodRawShape>(shape: Shape) {
  return z.object({ sid: z.string(), ...shape })
}

const spoken = ofSession({ text: z.string() }).transform(({ sid: sessionId, text }) => ({ sessionId, text }))
const milestone = ofSession({}).transform(({ sid: sessionId }) => ({ sessionId }))
const withoutPayload = z.unknown().transform((): void => {})

const phoneDevice = {
  deviceId: text,
  kind: phoneMicDeviceKindSchema,
  parentDeviceId: text.nullable().catch(null),
}
const phoneCapture = z.object({ deviceId: text, captureId: text, sessionId: optionalText })

export const wireEvents = {
  'target-changed': withoutPayload,
  'hotkey-pressed': z.object({ id: z.string() }),
  'hotkey-released': z
    .object({ id: z.string(), duration_ms: z.number().default(0), released_at: z.number().optional() })
    .transform(({ id, duration_ms: durationMs, released_at: releasedAt }) => ({
      id,
      durationMs,
      releasedAt,
    })),
  'hotkey-recorded': z.object({
    key: z.string().optional(),
    phase: z.string().optional(),
    accelerator: z.string().optional(),
  }),
  'keyboard-observed': z.object({ kind: z.string(), text: z.string().optional() }),

  'session-transcript': z.object({ sessionId: z.string(), text: z.string() }),
  'session-streaming-ended': z.object({
    sessionId: z.string(),
    engine: z.string().default(''),
    reason: z.string().default(''),
    finalText: z.string().default(''),
  }),

  'asr-session-started': ofSession({ backend_session_id: z.string() }).transform(event => ({
    sessionId: event.sid,
    backendSessionId: event.backend_session_id,
  })),
  'asr-ready': ofSession({ ws_connected_at: time, start_frame_sent_at: time, ready_at: time }).transform(
    event => ({
      sessionId: event.sid,
      wsConnectedAt: event.ws_connected_at,
      startFrameSentAt: event.start_frame_sent_at,
      readyAt: event.ready_at,
    }),
  ),
  'first-frame-sent': ofSession({ sent_at: z.number() }).transform(event => ({
    sessionId: event.sid,
    sentAt: event.sent_at,
  })),
  'asr-partial': spoken,
  'asr-final': spoken,
  'asr-visible': ofSession({
    visible_text: z.string(),
    partial_text: z.string(),
    committed_text: z.string(),
  }).transform(event => ({
    sessionId: event.sid,
    visibleText: event.visible_text,
    partialText: event.partial_text,
    committedText: event.committed_text,
  })),
  'asr-usage': ofSession({ used_ms: z.number(), remaining_ms: z.number() }).transform(event => ({
    sessionId: event.sid,
    usedMs: event.used_ms,
    remainingMs: event.remaining_ms,
  })),
  'capture-stopped': milestone,
  'stop-sent': ofSession({ sent_at: z.number() }).transform(event => ({
    sessionId: event.sid,
    sentAt: event.sent_at,
  })),
  'asr-done': milestone,
  'polish-delta': spoken,
  'polish-done': ofSession({
    full_text: z.string(),
    received_at: z.number().optional(),
    model: z.string().optional(),
    output_mode: z.string().optional(),
    prompt_version: anything,
  }).transform(event => ({
    sessionId: event.sid,
    fullText: event.full_text,
    receivedAt: event.received_at,
    model: event.model,
    outputMode: event.output_mode,
    promptVersion: event.prompt_version,
  })),
  'polish-error': ofSession({
    message: z.string(),
    code: z.string().optional().catch(undefined),
    category: z.string().optional().catch(undefined),
    details,
  }).transform(({ sid: sessionId, ...error }) => ({ sessionId, ...error })),
  'ws-close': ofSession({
    code: z.number(),
    reason: z.string().default(''),
    error_code: optionalText,
    category: optionalText,
    details,
  }).transform(({ sid: sessionId, error_code: errorCode, ...close }) => ({
    sessionId,
    ...close,
    ...(errorCode !== undefined && { errorCode }),
  })),

  'channel-ready': withoutPayload,
  'channel-rejected': z.object({ code: z.number(), reason: optionalText }),
  'channel-unavailable': z
    .object({ code: z.string(), http_status: z.number().nullable().catch(null), attempt: z.number() })
    .transform(({ code, http_status: httpStatus, attempt }) => ({ code, httpStatus, attempt })),
  'audio-devices-changed': withoutPayload,
  'permissions-changed': withoutPayload,

  'phone-mic-listener': z.object({
    listening: z.boolean().catch(false),
    port: z.int().nullable().catch(null),
    error: z.string().nullish(),
  }),
  'phone-mic-paired': z.object({
    ...phoneDevice,
    key: text,
    name: z.string().catch(''),
    model: z.string().catch(''),
  }),
  'phone-mic-device': z
    .object({ ...phoneDevice, connected: z.boolean().catch(false), available: anything })
    .transform(({ connected, available, ...device }) => ({
      ...device,
      connected,
      // A phone that doesn't say otherwise can record; a watch can only record when it says so.
      available: connected && (device.kind === 'watch' ? available === true : available !== false),
    })),
  'phone-mic-capture-start': phoneCapture,
  'phone-mic-capture-stop': phoneCapture,
  'phone-mic-capture-cancel': phoneCapture.extend({ reason: optionalText }),
  'phone-mic-capture-lost': phoneCapture.extend({ reason: z.string().catch('') }),
} satisfies Record<string, z.ZodType>

export type WireEvents = { [Name in keyof typeof wireEvents]: z.output<(typeof wireEvents)[Name]> }

/** An event as the runtime program writes it, before the schemas transform it. */
export type RuntimeEvent =
  | z.input<typeof controlEventSchema>
  | { [Name in keyof WireEvents]: { event: Name } & z.input<(typeof wireEvents)[Name]> }[keyof WireEvents]
export type Emit = (event: RuntimeEvent) => void
