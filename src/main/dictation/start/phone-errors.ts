// Maps the runtime program's errors about the microphone of a phone or watch to codes of the error catalogue.
import type { PhoneMicDeviceKind } from '#shared/phone-mic/records'

const PHONE_ERROR_CODE = /\b(phone_unavailable|phone_busy|phone_mic_denied|phone_stopped|phone_cancelled)\b/

const WATCH_ERROR_CODES: Record<string, string> = {
  phone_unavailable: 'watch_unavailable',
  phone_busy: 'watch_busy',
  phone_mic_denied: 'watch_mic_denied',
  phone_stopped: 'watch_stopped',
}

export function phoneErrorCodeOf(message: string): string | null {
  return PHONE_ERROR_CODE.exec(message)?.[1] ?? null
}

export function phoneCodeForDevice(code: string, kind: PhoneMicDeviceKind): string {
  return (kind === 'watch' && WATCH_ERROR_CODES[code]) || code
}
