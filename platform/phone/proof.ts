import { createHmac, timingSafeEqual } from 'node:crypto'

export interface ProofInput {
  /** The secret that desktop and device share since the pairing, in Base64. */
  key: string
  /**
   * Fingerprint of the certificate that this side sees. With an attacker in between, the two sides see
   * different ones.
   */
  fingerprint: string
  deviceNonce: string
  desktopNonce: string
  deviceId: string
}

/**
 * Proves that a side (`device` or `desktop`) knows the shared key: HMAC-SHA-256 over the lines below, in
 * Base64. Valid only for this connection, because the nonces are new each time.
 */
export function proofOf(side: 'device' | 'desktop', known: ProofInput): string {
  const { key, fingerprint, deviceNonce, desktopNonce, deviceId } = known
  return createHmac('sha256', Buffer.from(key, 'base64'))
    .update([side, fingerprint, deviceNonce, desktopNonce, deviceId].join('\n'))
    .digest('base64')
}

/** Compares secrets in constant time, so that the time doesn't reveal how much of a guess is right. */
export function isSameSecret(given: string, wanted: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(wanted)]
  return one.length === other.length && timingSafeEqual(one, other)
}
