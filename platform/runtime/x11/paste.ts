import { setTimeout as delay } from 'node:timers/promises'
import type { ParsedHotkey } from '#shared/hotkeys/grammar'
import type { Selection } from '../../x11/clipboard'
import type { X11Connection } from '../../x11/connection'
import { log } from '../diagnostics'
import { BorrowedClipboard } from './borrowed-clipboard'
import type { Typist } from './typist'
import type { ApplicationWindow, Windows } from './windows'

interface PasteOptions {
  /** Leave the text on the clipboard instead of bringing back what it held before. */
  leavesText: boolean
}

/** Terminals keep Ctrl+V for the programs that run in them. */
const TERMINAL =
  /term|konsole|kitty|alacritty|wezterm|ghostty|guake|yakuake|tilix|terminator|terminology|tabby|hyper/i

/** The oldest of them paste what was selected last, and know only one key for it. */
const OLD_TERMINAL = /^(u?xterm|u?rxvt|st-256color|eterm)$/i

/** An application that hasn't asked for the text by then won't: what has the focus there takes no text. */
const PATIENCE_MS = 1500

const SHIFT_INSERT: ParsedHotkey = { kind: 'combo', modifiers: ['Shift'], key: 'Insert' }

function pasteKeysOf({ names }: ApplicationWindow): ParsedHotkey {
  const isTerminal = names.some(name => TERMINAL.test(name))
  return {
    kind: 'combo',
    modifiers: isTerminal ? ['CommandOrControl', 'Shift'] : ['CommandOrControl'],
    key: 'V',
  }
}

/** Brings text into applications by way of the clipboard. */
export class Paste {
  readonly #clipboards: Record<Selection, BorrowedClipboard>
  readonly #windows: Windows
  readonly #typist: Typist

  private constructor(clipboards: Record<Selection, BorrowedClipboard>, windows: Windows, typist: Typist) {
    this.#clipboards = clipboards
    this.#windows = windows
    this.#typist = typist
  }

  static async open(connection: X11Connection, windows: Windows, typist: Typist): Promise<Paste> {
    const CLIPBOARD = await BorrowedClipboard.open(connection, 'CLIPBOARD')
    const PRIMARY = await BorrowedClipboard.open(connection, 'PRIMARY')
    return new Paste({ CLIPBOARD, PRIMARY }, windows, typist)
  }

  /** A text will come soon. */
  prepare(): void {
    this.#clipboards.CLIPBOARD.readAhead()
  }

  /**
   * Pastes into the window, which must have the focus. False when the application didn't take the text: then it
   * stays on the clipboard, for the user and for an application that was only slow.
   */
  async into(window: ApplicationWindow, text: string, { leavesText }: PasteOptions): Promise<boolean> {
    const isOldTerminal = window.names.some(name => OLD_TERMINAL.test(name))
    const clipboard = this.#clipboards[isOldTerminal ? 'PRIMARY' : 'CLIPBOARD']
    const keys = pasteKeysOf(window)
    let confirm = () => {}
    const taken = new Promise<true>(resolve => {
      confirm = () => resolve(true)
    })
    // Clipboard managers take everything too.
    const onTaken = async (taker: number) => {
      if ((await this.#windows.pidOf(taker)) !== window.pid) return
      clipboard.giveBack()
      confirm()
    }
    await clipboard[leavesText ? 'give' : 'lend'](text, taker => void onTaken(taker).catch(() => {}))
    // Keyboards for other scripts may have no V.
    this.#typist.press(isOldTerminal || !this.#typist.has(keys) ? SHIFT_INSERT : keys)
    const isTaken = await Promise.race([taken, delay(PATIENCE_MS, false)])
    if (!isTaken) clipboard.keep()
    return isTaken
  }

  async close(): Promise<void> {
    const areSafe = await Promise.all([this.#clipboards.CLIPBOARD.close(), this.#clipboards.PRIMARY.close()])
    if (!areSafe[0]) log('the clipboard is lost: this desktop has nothing that keeps it')
  }
}
