import { randomBytes } from 'node:crypto'
import { isSameSecret } from '../../phone/proof'

/**
 * What a device has to say to be let in for the first time. There is one at a time, good for one device. It is too long
 * to be guessed; a limit of tries would only let anybody on the network use it up.
 */
export class PairingCode {
  #code: string | null = null
  #expiresAt = 0

  /** Replaces the one before it. The time is in seconds. */
  renew(ttlSeconds: number): { code: string; expiresAt: number } {
    this.#code = randomBytes(12).toString('base64url')
    this.#expiresAt = Date.now() + ttlSeconds * 1000
    return { code: this.#code, expiresAt: Math.floor(this.#expiresAt / 1000) }
  }

  cancel(): void {
    this.#code = null
  }

  /** Uses the code up when it is the right one. */
  accepts(given: string): boolean {
    if (!this.#code || Date.now() >= this.#expiresAt) return false
    const isRight = isSameSecret(given, this.#code)
    if (isRight) this.cancel()
    return isRight
  }
}
