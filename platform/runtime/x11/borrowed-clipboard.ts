import { type ClipboardContents, type Selection, X11Clipboard } from '../../x11/clipboard'
import { type CopiedContent, toClipboardContents } from '../../x11/clipboard-formats'
import type { X11Connection } from '../../x11/connection'
import type { TakenListener } from '../../x11/selection-owner'
import { log } from '../diagnostics'
import { onSelectionChanged } from './selection-changes'

/** A clipboard format that asks clipboard managers to leave the text out of their history. */
const NOT_FOR_HISTORIES = 'x-kde-passwordManagerHint'

/**
 * The copied content is read for as long as the user speaks, and for at least this time. What its program
 * hasn't delivered by then is lost: it has hung, or would delay the text for too long.
 */
const SHORTEST_READING_MS = 5000

/** When the text comes, a program that has only just stopped hanging still gets this time. */
const LAST_CHANCE_MS = 300

export interface Loan {
  selection: Selection
  /** The window of the program that had the clipboard before; 0 when none had. */
  ownerBefore: number
  /** Resolves when all programs that have requested something from the clipboard have their answer. */
  answered(): Promise<void>
  /** Restores the former contents, unless the user has copied something or another text has followed. */
  giveBack(): Promise<void>
}

/** Lends the clipboard for pasting into applications. Afterwards it holds what it held before. */
export class BorrowedClipboard {
  readonly #selection: Selection
  readonly #clipboard: X11Clipboard
  /**
   * Reads the clipboard on desktops where the X server doesn't always know what is copied and reports no
   * changes; undefined elsewhere, and for the PRIMARY selection.
   */
  readonly #readCopied: (() => Promise<ClipboardContents | null>) | undefined
  /**
   * What the user has copied; `null` until it is needed, and again when something else replaces it for good.
   */
  #copied: Promise<ClipboardContents> | null = null
  /** Called when there is a text to insert, for which the clipboard is needed. */
  #limitReading = () => {}
  #loan: Loan | null = null

  private constructor(
    connection: X11Connection,
    selection: Selection,
    readCopied?: () => Promise<ClipboardContents | null>,
  ) {
    this.#selection = selection
    this.#clipboard = new X11Clipboard(connection, selection)
    this.#readCopied = readCopied
  }

  static async open(
    connection: X11Connection,
    selection: Selection,
    readCopied?: () => Promise<ClipboardContents | null>,
  ): Promise<BorrowedClipboard> {
    const clipboard = new BorrowedClipboard(connection, selection, readCopied)
    await onSelectionChanged(connection, selection, (_time, owner) => {
      if (!clipboard.#clipboard.isOwnWindow(owner)) clipboard.#forget()
    })
    return clipboard
  }

  /**
   * Reads what the user has copied and caches it. Can be called before there is a text to insert, because a
   * large content takes a while to read.
   */
  cacheUserContents(): Promise<ClipboardContents> {
    if (!this.#copied || (this.#readCopied && !this.#loan)) {
      this.#copied = this.#read()
      this.#copied.catch(() => this.#forget())
    }
    return this.#copied
  }

  /**
   * Puts content on the clipboard until it is given back. `onTaken` is called when a program fetches it, with
   * the program's window.
   */
  async lend(content: CopiedContent, onTaken: TakenListener): Promise<Loan> {
    const contents = toClipboardContents(content).set(NOT_FOR_HISTORIES, Buffer.from('secret'))
    while (true) {
      const copied = this.cacheUserContents()
      this.#limitReading()
      await copied
      const loan: Loan = {
        selection: this.#selection,
        ownerBefore: await this.#clipboard.owner(),
        answered: () => this.#clipboard.answered(),
        giveBack: async () => {
          const now = await this.#readCopied?.()
          if (now && !isLent(now, contents)) this.#forget()
          await this.#end(loan)
        },
      }
      // Reads the clipboard again if the user copies something just now: that has to be restored later.
      const isWanted = () => {
        if (this.#copied !== copied) return false
        this.#loan = loan
        return true
      }
      if (await this.#clipboard.write(contents, { onTaken, isWanted })) return loan
    }
  }

  /** Puts a text on the clipboard for good. */
  async give(text: string): Promise<void> {
    this.#forget()
    await this.#clipboard.write(toClipboardContents({ text }))
  }

  /**
   * Restores the clipboard and has the desktop keep its contents, which end with this process otherwise.
   * False when nothing on this desktop keeps them.
   */
  async close(): Promise<boolean> {
    await this.#loan?.giveBack()
    return this.#clipboard.handOver()
  }

  async #end(loan: Loan): Promise<void> {
    if (this.#loan !== loan) return
    const copied = await this.cacheUserContents()
    const isWanted = () => this.#loan === loan
    if (await this.#clipboard.write(copied, { isWanted })) this.#loan = null
  }

  async #read(): Promise<ClipboardContents> {
    const reading = new AbortController()
    const end = performance.now() + SHORTEST_READING_MS
    this.#limitReading = () =>
      setTimeout(() => reading.abort(), Math.max(end - performance.now(), LAST_CHANCE_MS))
    const copied = await this.#readCopied?.()
    if (copied) return copied
    return this.#clipboard.readAll(reading.signal, format =>
      log(`the copied ${format} can't be restored later: its program is too slow`),
    )
  }

  #forget(): void {
    this.#copied = null
    // The old function keeps the contents that were read in memory, which can be large.
    this.#limitReading = () => {}
    this.#loan = null
  }
}

/**
 * Whether the clipboard still holds the content that was lent. The same words aren't enough, since the user
 * may have copied them, too. Nor is the format for clipboard managers, which password managers also use.
 */
function isLent(copied: ClipboardContents, lent: ClipboardContents): boolean {
  return (
    copied.has(NOT_FOR_HISTORIES) &&
    [...lent].some(([format, content]) => {
      const found = format !== NOT_FOR_HISTORIES && copied.get(format)
      return found && Buffer.from(found).equals(content)
    })
  )
}
