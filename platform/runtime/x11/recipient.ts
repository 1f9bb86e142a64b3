import { setTimeout as delay } from 'node:timers/promises'
import type { Selection } from '../../x11/clipboard'
import type { X11Connection } from '../../x11/connection'
import { Attention } from './attention'
import type { Loan } from './borrowed-clipboard'
import type { ApplicationWindow, Windows } from './windows'

/** Who hasn't asked for the text by then won't: what has the focus there takes no text. */
const PATIENCE_MS = 1500

/** Browsers ask several times for one paste, with pauses that are longer when the machine is busy. */
const QUIET_MS = 500
const QUIET_TIMES_REACTION = 10
const LONGEST_QUIET_MS = 3000

/** Chromium looks at the text at once, and pastes when the page has time. */
const BUSY_PAGE_MS = 5000

const WAKE_EVERY_MS = 10

/**
 * An application that is to paste a text. The paste has happened when it has fetched the text after the key and then
 * asks for nothing more.
 */
export class Recipient {
  readonly #connection: X11Connection
  readonly #windows: Windows
  readonly #window: ApplicationWindow
  readonly #formats: readonly string[]
  readonly #attention: Attention
  /** Where it waits for the clipboard. */
  #asking: number
  #isTold = false
  #lastFetch: number | null = null
  #contentsFetched = 0
  #onlyLooked = false
  #quiet = QUIET_MS

  /** `formats`: which of those that lie there it must fetch to have what is meant for it. */
  constructor(
    connection: X11Connection,
    windows: Windows,
    window: ApplicationWindow,
    formats: readonly string[],
  ) {
    this.#connection = connection
    this.#windows = windows
    this.#window = window
    this.#formats = formats
    this.#attention = new Attention(connection, window.id)
    this.#asking = window.id
  }

  /** Clipboard managers fetch everything too, and some applications look at what is new without being told to. */
  async sees(format: string, window: number): Promise<void> {
    if (!this.#isTold || (await this.#windows.pidOf(window)) !== this.#window.pid) return
    this.#asking = window
    if (this.#formats.includes(format)) this.#contentsFetched += 1
    if (this.#contentsFetched === 0) return
    this.#lastFetch = performance.now()
    // Who has its text doesn't ask again what there is.
    this.#onlyLooked = this.#contentsFetched === 1 && format === 'TARGETS'
  }

  /**
   * Has it paste what lies on the clipboard now. Before the key it must know of that: it would paste what it has
   * copied itself, or nothing, as long as it believes that there is no text.
   */
  async paste(press: () => void, selection: Selection, loan: Loan): Promise<boolean> {
    await Promise.all([this.#knowsLoss(selection, loan.ownerBefore), this.#attention.caughtUp()])
    // Now it may have asked what there is. Terminals ignore the key until they have read the answer.
    await loan.answered()
    await this.#attention.caughtUp()
    this.#isTold = true
    const pressed = performance.now()
    press()
    await this.#attention.caughtUp()
    const deadline = performance.now() + PATIENCE_MS
    while (this.#lastFetch === null && performance.now() < deadline) await this.#wait()
    if (this.#lastFetch === null) return false
    const reaction = this.#lastFetch - pressed
    this.#quiet = Math.min(QUIET_MS + QUIET_TIMES_REACTION * reaction, LONGEST_QUIET_MS)
    return true
  }

  /**
   * Settles when it won't ask for the text again. What the user pastes there meanwhile looks the same, and must not keep
   * their clipboard from them for longer than one paste can take.
   */
  async hasPasted(): Promise<void> {
    const deadline = performance.now() + BUSY_PAGE_MS + this.#quiet
    const isQuiet = () =>
      performance.now() - (this.#lastFetch ?? 0) > (this.#onlyLooked ? BUSY_PAGE_MS : this.#quiet)
    while (!isQuiet() && performance.now() < deadline) await this.#wait()
  }

  /** Some applications learn apart from their keys that they have lost the clipboard. */
  async #knowsLoss(selection: Selection, owner: number): Promise<void> {
    const client = ~this.#connection.display.resource_mask
    if (!owner || (owner & client) === (this.#window.id & client)) return
    if ((await this.#windows.pidOf(owner)) === this.#window.pid)
      await this.#attention.knowsLoss(owner, selection)
  }

  async #wait(): Promise<void> {
    await this.#attention.wake(this.#asking)
    await delay(WAKE_EVERY_MS)
  }
}
