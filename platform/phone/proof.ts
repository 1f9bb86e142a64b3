import { createHmac, timingSafeEqual } from 'node:crypto'

export interface Acquaintance {
  /** Base64. */
  key: string
  /** Of the certificate that this side sees. */
  fingerprint: string
  deviceNonce: string
  desktopNonce: string
  deviceId: string
}

/** Shows that a side knows the key, in this connection alone: HMAC-SHA-256 over the lines below, in Base64. */
export function proofOf(side: 'device' | 'desktop', known: Acquaintance): string {
  const { key, fingerprint, deviceNonce, desktopNonce, deviceId } = known
  return createHmac('sha256', Buffer.from(key, 'base64'))
    .update([side, fingerprint, deviceNonce, desktopNonce, deviceId].join('\n'))
    .digest('base64')
}

/** Takes the same time for every wrong text of the same length. */
export function isSameSecret(given: string, wanted: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(wanted)]
  return one.length === other.length && timingSafeEqual(one, other)
}
