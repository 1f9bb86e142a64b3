import { type ClipboardContents, type Selection, X11Clipboard } from '../../x11/clipboard'
import { type CopiedContent, toClipboardContents } from '../../x11/clipboard-formats'
import type { X11Connection } from '../../x11/connection'
import type { TakenListener } from '../../x11/selection-owner'
import { log } from '../diagnostics'
import { onSelectionChanged } from './selection-changes'

/** Asks the programs that keep a history of the clipboard to leave this out. */
const NOT_FOR_HISTORIES = 'x-kde-passwordManagerHint'

export interface Loan {
  selection: Selection
  /** The window of the program that had the clipboard; 0 when nobody had. */
  ownerBefore: number
  /** Settles when every program that has asked what there is until now knows. */
  answered(): Promise<void>
  /** Brings back what was there, unless the user has copied something since or another text has followed. */
  giveBack(): Promise<void>
}

/** A clipboard over which contents pass on their way into applications. Afterwards it holds what it held before. */
export class BorrowedClipboard {
  readonly #selection: Selection
  readonly #clipboard: X11Clipboard
  /** Where the display doesn't always know what is copied, and tells of no change. */
  readonly #readCopied: (() => Promise<ClipboardContents | null>) | undefined
  /** What the user has copied; null until somebody wants to know, and again when they copy something else. */
  #copied: Promise<ClipboardContents> | null = null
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

  /** Fetching a large content from another program takes a while: better before a text waits for it. */
  remember(): Promise<ClipboardContents> {
    if (!this.#copied || (this.#readCopied && !this.#loan)) {
      this.#copied = this.#read()
      this.#copied.catch(() => this.#forget())
    }
    return this.#copied
  }

  /** Lays something down for a while; `onTaken` tells the window of each program that fetches it. */
  async lend(content: CopiedContent, onTaken: TakenListener): Promise<Loan> {
    const contents = toClipboardContents(content).set(NOT_FOR_HISTORIES, Buffer.from('secret'))
    while (true) {
      const copied = this.remember()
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
      // What the user copies at this very moment is what has to come back.
      const isWanted = () => {
        if (this.#copied !== copied) return false
        this.#loan = loan
        return true
      }
      if (await this.#clipboard.write(contents, { onTaken, isWanted })) return loan
    }
  }

  /** Lays a text down to stay. */
  async give(text: string): Promise<void> {
    this.#forget()
    await this.#clipboard.write(toClipboardContents({ text }))
  }

  /** The contents must outlive this process; false when nothing on this desktop keeps them. */
  async close(): Promise<boolean> {
    await this.#loan?.giveBack()
    return this.#clipboard.handOver()
  }

  async #end(loan: Loan): Promise<void> {
    if (this.#loan !== loan) return
    const copied = await this.remember()
    const isWanted = () => this.#loan === loan
    if (await this.#clipboard.write(copied, { isWanted })) this.#loan = null
  }

  async #read(): Promise<ClipboardContents> {
    const copied = await this.#readCopied?.()
    if (copied) return copied
    return this.#clipboard.readAll(format =>
      log(`the copied ${format} can't be kept: its program is too slow`),
    )
  }

  #forget(): void {
    this.#copied = null
    this.#loan = null
  }
}

/** The words alone don't tell: the user may have copied the same. Nor does a password manager's hint. */
function isLent(copied: ClipboardContents, lent: ClipboardContents): boolean {
  return (
    copied.has(NOT_FOR_HISTORIES) &&
    [...lent].some(([format, content]) => {
      const found = format !== NOT_FOR_HISTORIES && copied.get(format)
      return found && Buffer.from(found).equals(content)
    })
  )
}
