import type { Device, LossReason } from '../phone/protocol'

/** What the program prints on its standard output, one JSON line each. Field names are those of the wire. */
export type RuntimeEvent =
  | { event: 'runtime-ready'; port: number; version: string }
  | { event: 'target-changed' }
  | { event: 'hotkey-pressed'; id: string }
  | { event: 'hotkey-released'; id: string; duration_ms: number; released_at: number }
  | { event: 'hotkey-recorded'; accelerator: string }
  | { event: 'hotkey-recorded'; key: string; phase: 'pressed' | 'released' }
  | { event: 'keyboard-observed'; kind: string; text?: string }
  | { event: 'audio-devices-changed' }
  | { event: 'permissions-changed' }
  | SessionEvent
  | ChannelEvent
  | PhoneEvent

/** The events of one dictation. `ws-close` is always the last of them. */
export type SessionEvent =
  | { event: 'asr-session-started'; sid: string; backend_session_id: string }
  | { event: 'first-frame-sent'; sid: string; sent_at: number }
  | {
      event: 'asr-ready'
      sid: string
      ws_connected_at: number
      start_frame_sent_at: number
      ready_at: number
    }
  | { event: 'asr-partial'; sid: string; text: string }
  | { event: 'asr-final'; sid: string; text: string }
  | {
      event: 'asr-visible'
      sid: string
      visible_text: string
      partial_text: string
      committed_text: string
    }
  | { event: 'asr-usage'; sid: string; used_ms: number; remaining_ms: number }
  | { event: 'capture-stopped'; sid: string }
  | { event: 'stop-sent'; sid: string; sent_at: number }
  | { event: 'asr-done'; sid: string }
  | { event: 'polish-delta'; sid: string; text: string }
  | {
      event: 'polish-done'
      sid: string
      full_text: string
      received_at: number
      model: string
      output_mode: string
      prompt_version: number
    }
  | {
      event: 'polish-error'
      sid: string
      message: string
      code: string
      category?: string
      details?: Record<string, unknown>
    }
  | {
      event: 'ws-close'
      sid: string
      code: number
      reason: string
      error_code?: string
      category?: string
      details?: Record<string, unknown>
    }
  | {
      event: 'session-streaming-ended'
      sessionId: string
      engine: string
      reason: string
      finalText: string
    }

export type ChannelEvent =
  | { event: 'channel-ready' }
  | { event: 'channel-unavailable'; code: string; http_status: number | null; attempt: number }
  | { event: 'channel-rejected'; code: number; reason: string }

export type PhoneEvent =
  | { event: 'phone-mic-listener'; listening: boolean; port: number | null; error?: string }
  | ({ event: 'phone-mic-paired'; key: string } & Device)
  | ({ event: 'phone-mic-device'; connected: boolean; available: boolean } & DeviceIdentity)
  | ({ event: 'phone-mic-capture-start' | 'phone-mic-capture-stop' } & CaptureReference)
  | ({ event: 'phone-mic-capture-cancel'; reason?: string } & CaptureReference)
  | ({ event: 'phone-mic-capture-lost'; reason: LossReason } & CaptureReference)

type DeviceIdentity = Pick<Device, 'deviceId' | 'kind' | 'parentDeviceId'>
type CaptureReference = { deviceId: string; captureId: string; sessionId?: string }

export type Emit = (event: RuntimeEvent) => void
