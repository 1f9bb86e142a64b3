/**
 * The protocol between the runtime program and the back end for speech streams.
 *
 * One WebSocket carries one dictation: the token is sent as `Authorization: Bearer` with the upgrade, JSON frames
 * are text messages, sound is binary messages of 16-bit little-endian mono PCM. If the text is polished, the
 * order is
 *
 *   up    start → sound … → stop (or cancel)
 *   down  started → ready → partial / final / usage … → asr-done
 *         → polish-delta … → polish-done or polish-error → closed
 *
 * Fields have the same names as in the requests and events of the runtime program, which can pass them on
 * unchanged.
 *
 * Warm: a `start` with `warm` opens the stream ahead of its dictation and is answered by `started` and `ready`.
 * A second `start`, without `warm`, claims the stream and is answered the same way; sound may follow at once. A
 * stream that isn't claimed in time is closed with `warmExpired`.
 *
 * Channel: the persistent channel carries many dictations over one socket, one after the other or overlapping.
 * The JSON frames of a dictation then have a `stream` number that the runtime program chooses, sound is prefixed
 * by it (`packChannelAudio`), and `closed` ends only that stream. A `closed` without `stream` tells why the whole
 * channel closes, which ends all its streams.
 */

export type StartFrame = {
  type: 'start'
  language: string
  sampleRate: number
  channels: number
  frameMs: number
  sceneId?: string
  voiceUi?: 'help_me_write'
  warm?: boolean
}

export type AppContext = { identifier: string; name: string; platform: string }

/** Ends the sound and asks for the text; the fields are those of the runtime program's stop request. */
export type StopFrame = {
  type: 'stop'
  outputMode: string
  skipPolish?: boolean
  language?: string
  profession?: string
  targetLanguage?: string
  punctuationMode?: string
  app_context?: AppContext
  selectedText?: string
  referenceText?: string
  clientLocalDate?: string
  clientTimezone?: string
}

export type CancelFrame = { type: 'cancel' }

/** Replaces the token of the persistent channel. Sent only there, without a `stream` number. */
export type TokenFrame = { type: 'token'; sessionToken: string }

export type UpFrame = StartFrame | StopFrame | CancelFrame

export type DownFrame =
  | { type: 'started'; backend_session_id: string }
  | { type: 'ready' }
  /** The current guess at the words after the committed text. It replaces the previous partial. */
  | { type: 'partial'; text: string }
  /** The next piece of committed text, to be appended unchanged. It also ends the current partial. */
  | { type: 'final'; text: string }
  | { type: 'usage'; used_ms: number; remaining_ms: number }
  | { type: 'asr-done' }
  | { type: 'polish-delta'; text: string }
  | { type: 'polish-done'; full_text: string; model: string; output_mode: string; prompt_version: number }
  | { type: 'polish-error'; message: string; code: string; category?: string; details?: ErrorDetails }
  | ClosedFrame

/** The last frame of a stream. Without the channel, the socket closes right after it with this code and reason. */
export type ClosedFrame = {
  type: 'closed'
  code: number
  reason: string
  error_code?: string
  category?: string
  details?: ErrorDetails
}

export type ErrorDetails = Record<string, unknown>

export type OnChannel<Frame> = Frame & { stream: number }

export const closeCode = {
  normal: 1000,
  serverError: 1011,
  tokenRefused: 4401,
  forbidden: 4403,
  protocolError: 4408,
  concurrentLimit: 4409,
  warmExpired: 4410,
} as const

const STREAM_PREFIX_BYTES = 4

export function packChannelAudio(stream: number, pcm: Uint8Array): Uint8Array {
  const message = new Uint8Array(STREAM_PREFIX_BYTES + pcm.length)
  new DataView(message.buffer).setUint32(0, stream)
  message.set(pcm, STREAM_PREFIX_BYTES)
  return message
}

export function unpackChannelAudio(message: Uint8Array): { stream: number; pcm: Uint8Array } | null {
  if (message.length < STREAM_PREFIX_BYTES) return null
  const stream = new DataView(message.buffer, message.byteOffset).getUint32(0)
  return { stream, pcm: message.subarray(STREAM_PREFIX_BYTES) }
}
