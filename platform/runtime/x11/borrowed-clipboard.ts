import { setTimeout as delay } from 'node:timers/promises'
import { type ClipboardContents, type Selection, X11Clipboard } from '../../x11/clipboard'
import { toClipboardContents } from '../../x11/clipboard-formats'
import type { X11Connection } from '../../x11/connection'
import { onSelectionChanged } from './selection-changes'

/** Browsers ask several times for one paste, with pauses when the machine is busy. */
const QUIET_MS = 500

/** Asks the programs that keep a history of the clipboard to leave this out. */
const NOT_FOR_HISTORIES = 'x-kde-passwordManagerHint'

/** A clipboard over which texts pass on their way into applications. Afterwards it holds what it held before. */
export class BorrowedClipboard {
  readonly #clipboard: X11Clipboard
  /** What is to come back; null when nothing is. */
  #before: ClipboardContents | null = null
  #readAhead: Promise<ClipboardContents> | null = null
  #quietSince = 0
  #returning: Promise<void> | null = null

  private constructor(connection: X11Connection, selection: Selection) {
    this.#clipboard = new X11Clipboard(connection, selection)
  }

  static async open(connection: X11Connection, selection: Selection): Promise<BorrowedClipboard> {
    const clipboard = new BorrowedClipboard(connection, selection)
    await onSelectionChanged(connection, selection, () => {
      clipboard.#readAhead = null
    })
    return clipboard
  }

  /** Fetching a large picture from another program takes a while: better before a text waits for it. */
  readAhead(): void {
    if (this.#returning) return
    this.#readAhead ??= this.#clipboard.readAll()
    this.#readAhead.catch(() => {
      this.#readAhead = null
    })
  }

  /** Lays a text down until `giveBack`; `onTaken` tells the window of each program that fetches it. */
  async lend(text: string, onTaken: (window: number) => void): Promise<void> {
    await this.#returning
    this.#before = await (this.#readAhead ?? this.#clipboard.readAll())
    const contents = toClipboardContents({ text }).set(NOT_FOR_HISTORIES, Buffer.from('secret'))
    await this.#clipboard.write(contents, (_format, window) => onTaken(window))
  }

  /** Lays a text down to stay. */
  async give(text: string, onTaken: (window: number) => void): Promise<void> {
    await this.#returning
    await this.#clipboard.write(toClipboardContents({ text }), (_format, window) => onTaken(window))
  }

  /** What was lent stays after all. */
  keep(): void {
    this.#before = null
  }

  /** Brings back what was there, unless this is asked for again soon. */
  giveBack(): void {
    this.#quietSince = performance.now()
    this.#returning ??= this.#giveBack().finally(() => {
      this.#returning = null
    })
  }

  /** The contents must outlive this process; false when nothing on this desktop keeps them. */
  async close(): Promise<boolean> {
    this.#quietSince = Number.NEGATIVE_INFINITY
    await this.#returning
    return this.#clipboard.handOver()
  }

  async #giveBack(): Promise<void> {
    while (this.#before && performance.now() - this.#quietSince < QUIET_MS) await delay(QUIET_MS / 10)
    const before = this.#before
    this.#before = null
    // The user may have copied something in the meantime.
    if (before && (await this.#clipboard.isOurs())) await this.#clipboard.write(before)
  }
}
