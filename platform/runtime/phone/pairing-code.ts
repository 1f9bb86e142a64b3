import { randomBytes } from 'node:crypto'
import { isSameSecret } from '../../phone/proof'

/**
 * The code that a device has to send to be paired. There is one at a time, and it is good for one device. It
 * is too long to be guessed. A limit of attempts would only let anybody on the network use them up and so
 * prevent the pairing.
 */
export class PairingCode {
  #code: string | null = null
  #expiresAt = 0

  /** Creates a code that replaces the one before it. Times are in seconds. */
  renew(ttlSeconds: number): { code: string; expiresAt: number } {
    this.#code = randomBytes(12).toString('base64url')
    this.#expiresAt = Date.now() + ttlSeconds * 1000
    return { code: this.#code, expiresAt: Math.floor(this.#expiresAt / 1000) }
  }

  cancel(): void {
    this.#code = null
  }

  /** Checks the code that a device has sent. The right code becomes invalid by that. */
  accepts(given: string): boolean {
    if (!this.#code || Date.now() >= this.#expiresAt) return false
    const isRight = isSameSecret(given, this.#code)
    if (isRight) this.cancel()
    return isRight
  }
}
