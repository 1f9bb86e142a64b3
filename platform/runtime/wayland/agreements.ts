import { closeSync, fsync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'

const agreedKeysSchema = z.object({
  /** By the names that the desktop has for them. */
  allowed: z.array(z.string()),
  /** How often the user has taken all of them back. */
  withdrawals: z.number(),
})
export type AgreedKeys = z.infer<typeof agreedKeysSchema>

const agreedSchema = z.object({
  /** Whether the user was ever asked. */
  wereAsked: z.boolean().default(false),
  /** Opens a keyboard without a question. */
  keyboardToken: z.string().default(''),
  /** By application ids. */
  keys: z.record(z.string(), agreedKeysSchema).default({}),
})
type Agreed = z.infer<typeof agreedSchema>

/** What the user has agreed to with the desktop, which can't be asked for that without asking them again. */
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
    // A few words, seldom: nothing has to wait for them, and no two writings can meet.
    mkdirSync(path.dirname(this.#file), { recursive: true })
    const handle = openSync(`${this.#file}.new`, 'w', 0o600)
    writeFileSync(handle, JSON.stringify(this.#agreed))
    renameSync(`${this.#file}.new`, this.#file)
    // A power failure would leave it empty. A dictation may have begun with this: no key waits for the disk.
    fsync(handle, () => closeSync(handle))
  }
}
