import type { Desktop } from '#desktop/contract'

const TOKEN_FORM = /^[\w-]+\.[\w-]+\.[\w-]+$/

/** Encrypts tokens for the disk, so that only this user on this computer can read them. */
export class TokenSealing {
  readonly #desktop: Pick<Desktop, 'app' | 'vault'>

  constructor(desktop: Pick<Desktop, 'app' | 'vault'>) {
    this.#desktop = desktop
  }

  /**
   * Returns the encrypted token; `null` when it can't be encrypted and must not be stored. The sign-in then
   * ends with the process.
   */
  seal(token: string | null): string | null {
    return token && this.#isAvailable()
      ? Buffer.from(this.#desktop.vault.seal(token)).toString('base64')
      : null
  }

  /** Decrypts a stored token. Also accepts one that an earlier version stored without encryption. */
  open(stored: string | null): string | null {
    if (!stored) return null
    return [this.#unsealed(stored), stored].find(token => token && TOKEN_FORM.test(token)) ?? null
  }

  #unsealed(stored: string): string | null {
    if (!this.#isAvailable()) return null
    try {
      return this.#desktop.vault.open(Buffer.from(stored, 'base64'))
    } catch {
      return null
    }
  }

  #isAvailable(): boolean {
    const { app, vault } = this.#desktop
    try {
      return app.isPackaged && vault.isAvailable()
    } catch {
      return false
    }
  }
}
