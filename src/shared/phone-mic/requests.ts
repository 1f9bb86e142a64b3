import type { PhoneMicPairingLink } from './records'

export type PhoneMicPairingResult =
  | { ok: true; pairing: PhoneMicPairingLink }
  | { ok: false; reason: 'disabled' | 'not_listening' | 'runtime_unavailable' }

export interface PhoneMicRequests {
  phoneMicStartPairing(): PhoneMicPairingResult
  phoneMicCancelPairing(): void
  phoneMicRemoveDevice(request: { deviceId: string; name: string }): { removed: boolean }
  phoneMicRetryLanAccess(): void
}
