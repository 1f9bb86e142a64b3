import type { Desktop } from '#desktop/contract'

const TOKEN_FORM = /^[\w-]+\.[\w-]+\.[\w-]+$/

/** Tokens reach the disk only in a form that this user on this machine alone can read. */
export class TokenSealing {
  readonly #desktop: Pick<Desktop, 'app' | 'vault'>

  constructor(desktop: Pick<Desktop, 'app' | 'vault'>) {
    this.#desktop = desktop
  }

  /** Null when nothing may be written: the token then ends with the process. */
  seal(token: string | null): string | null {
    return token && this.#isAvailable()
      ? Buffer.from(this.#desktop.vault.seal(token)).toString('base64')
      : null
  }

  /** Also takes a token that was written before there was any sealing. */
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
