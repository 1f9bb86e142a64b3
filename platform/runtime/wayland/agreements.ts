import { closeSync, fsync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'

const agreedKeysSchema = z.object({
  /** The hotkeys that the user has allowed, by the names under which the desktop knows them. */
  allowed: z.array(z.string()),
  /** How often the user has withdrawn the permission for all hotkeys. */
  withdrawals: z.number(),
})
export type AgreedKeys = z.infer<typeof agreedKeysSchema>

const agreedSchema = z.object({
  /** Whether the user was ever asked for a permission. */
  wereAsked: z.boolean().default(false),
  /** Token to open the virtual keyboard without asking the user again; empty when they haven't allowed it. */
  keyboardToken: z.string().default(''),
  /** The permissions for hotkeys, by application id. */
  keys: z.record(z.string(), agreedKeysSchema).default({}),
})
type Agreed = z.infer<typeof agreedSchema>

/**
 * Stores the permissions that the user has given in the desktop's dialogs. The desktop can't be asked for
 * them without showing the dialog again.
 */
export class Agreements {
  readonly #file: string
  #agreed: Agreed

  private constructor(file: string, agreed: Agreed) {
    this.#file = file
    this.#agreed = agreed
  }

  static in(folder: string): Agreements {
    const file = path.join(folder, 'desktop-agreements.json')
    try {
      return new Agreements(file, agreedSchema.parse(JSON.parse(readFileSync(file, 'utf8'))))
    } catch {
      return new Agreements(file, agreedSchema.parse({}))
    }
  }

  get now(): Readonly<Agreed> {
    return this.#agreed
  }

  change(change: Partial<Agreed>): void {
    this.#agreed = { ...this.#agreed, ...change }
    // Writes the permissions synchronously, so that no changes overlap. The file is small and seldom written.
    mkdirSync(path.dirname(this.#file), { recursive: true })
    const handle = openSync(`${this.#file}.new`, 'w', 0o600)
    writeFileSync(handle, JSON.stringify(this.#agreed))
    renameSync(`${this.#file}.new`, this.#file)
    // Flushes the file, because a power failure could leave it empty. Does so asynchronously: a dictation may
    // just be starting, and no key may wait for the disk.
    fsync(handle, () => closeSync(handle))
  }
}
