import { randomBytes } from 'node:crypto'
import { isSameSecret } from '../../phone/proof'

const TRIES = 5

/** What a device has to say to be let in for the first time. There is one at a time, good for one device. */
export class PairingCode {
  #code: string | null = null
  #expiresAt = 0
  #triesLeft = 0

  /** Replaces the one before it. The time is in seconds. */
  renew(ttlSeconds: number): { code: string; expiresAt: number } {
    this.#code = randomBytes(12).toString('base64url')
    this.#expiresAt = Date.now() + ttlSeconds * 1000
    this.#triesLeft = TRIES
    return { code: this.#code, expiresAt: Math.floor(this.#expiresAt / 1000) }
  }

  cancel(): void {
    this.#code = null
  }

  /** Uses the code up when it is the right one. */
  accepts(given: string): boolean {
    if (!this.#code || Date.now() >= this.#expiresAt) return false
    const isRight = isSameSecret(given, this.#code)
    this.#triesLeft -= 1
    if (isRight || this.#triesLeft === 0) this.cancel()
    return isRight
  }
}
