import type { Selection } from '../../x11/clipboard'
import { type CopiedContent, FILES_FORMATS, HTML_FORMAT, TEXT_FORMATS } from '../../x11/clipboard-formats'
import type { X11Connection } from '../../x11/connection'
import { log } from '../diagnostics'
import { BorrowedClipboard } from './borrowed-clipboard'
import { pasteKeysOf } from './paste-keys'
import { Recipient } from './recipient'
import type { KeyPresser } from './typist'
import type { ApplicationWindow, Windows } from './windows'

interface PasteOptions {
  /**
   * When the text stays on the clipboard instead of the previous contents. With `when-not-taken`, it is left
   * there for the user, and for an application that was only slow.
   */
  leavesText: 'always' | 'when-not-taken' | 'never'
  /** Whether the existing text is continued, or the selected part of it is replaced. */
  contents?: 'continued' | 'replaced'
}

/** Pastes text and other content into applications by way of the clipboard. */
export class Paste {
  readonly #connection: X11Connection
  readonly #clipboards: Record<Selection, BorrowedClipboard>
  readonly #windows: Windows
  readonly #typist: KeyPresser
  /**
   * Settles when the last paste is over. The next one waits for it: an application that is still pasting
   * would get the next text instead.
   */
  #lastPaste: Promise<void> = Promise.resolve()

  private constructor(
    connection: X11Connection,
    clipboards: Record<Selection, BorrowedClipboard>,
    windows: Windows,
    typist: KeyPresser,
  ) {
    this.#connection = connection
    this.#clipboards = clipboards
    this.#windows = windows
    this.#typist = typist
  }

  static async open(connection: X11Connection, windows: Windows, typist: KeyPresser): Promise<Paste> {
    const CLIPBOARD = await BorrowedClipboard.open(connection, 'CLIPBOARD', windows.readCopied)
    const PRIMARY = await BorrowedClipboard.open(connection, 'PRIMARY')
    return new Paste(connection, { CLIPBOARD, PRIMARY }, windows, typist)
  }

  /** Called when a text is expected, probably for this window. Reads the clipboard, to restore it later. */
  prepare(window: ApplicationWindow | null): void {
    const { selections } = pasteKeysOf(window?.names ?? []) ?? { selections: [] }
    for (const selection of selections) this.#clipboards[selection].cacheUserContents()
  }

  /**
   * Pastes into the window, which must have the focus. False when the application didn't take it. A text is
   * never typed: modal editors and shells would take it for commands.
   */
  async into(
    window: ApplicationWindow,
    content: CopiedContent,
    { leavesText, contents }: PasteOptions,
  ): Promise<boolean> {
    await this.#lastPaste
    const way = pasteKeysOf(window.names)
    if (content.files && way?.repeatsText) return false
    const keys = [way?.keys, way?.keysWithoutLetters].find(each => each && this.#typist.has(each))
    const { text } = content
    const leaveText = async () => {
      if (text !== undefined) await this.#clipboards.CLIPBOARD.give(text)
    }
    if (!way || !keys) {
      if (leavesText !== 'never') await leaveText()
      return false
    }
    const formats = content.files ? FILES_FORMATS : [...TEXT_FORMATS, HTML_FORMAT]
    const recipient = new Recipient(this.#connection, this.#windows, window, formats)
    const loans = await Promise.all(
      way.selections.map(selection =>
        this.#clipboards[selection].lend(content, (format, taker) => recipient.sees(format, taker)),
      ),
    )
    const giveBack = async () => {
      await Promise.all(loans.map(loan => loan.giveBack()))
    }
    const keysAround = contents === 'continued' && way.keysAround
    const keysBefore = keysAround || (contents === 'replaced' && way.keysToReplace)
    const pressPasteKey = () => this.#typist.press(keys, window)
    const press = () => {
      if (keysBefore) this.#typist.press(keysBefore, window)
      pressPasteKey()
    }
    const isTaken = await recipient.paste(press, loans, way.looksLate ? pressPasteKey : undefined)
    if (isTaken && keysAround)
      await this.#windows.whileFocused(window, () => this.#typist.press(keysAround, window))
    // Browsers abort a paste when something else is copied, so wait for its end.
    if (isTaken && leavesText === 'always') await recipient.hasPasted()
    if (leavesText === 'always' || (!isTaken && leavesText === 'when-not-taken')) await leaveText()
    if (!isTaken && leavesText === 'never') await giveBack()
    if (isTaken) {
      // Restores the clipboard. Ignores errors: they come only when the connection to the X server has ended.
      this.#lastPaste = recipient
        .hasPasted()
        .then(giveBack)
        .catch(() => {})
    }
    return isTaken
  }

  async close(): Promise<void> {
    const areSafe = await Promise.all([this.#clipboards.CLIPBOARD.close(), this.#clipboards.PRIMARY.close()])
    if (!areSafe[0]) log('the clipboard contents are lost: no clipboard manager has saved them')
  }
}
