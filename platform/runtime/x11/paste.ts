import { setTimeout as delay } from 'node:timers/promises'
import type { HotkeyModifier, ParsedHotkey } from '#shared/hotkeys/grammar'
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

interface PasteWay {
  selection: Selection
  keys: ParsedHotkey
}

/** Terminals keep Ctrl+V for the programs that run in them. */
const TERMINAL =
  /term|konsole|kitty|alacritty|wezterm|ghostty|guake|yakuake|tilix|terminator|terminology|tabby|hyper/i

/** The oldest of them know neither of the two. */
const OLD_TERMINAL = /^(u?xterm|u?rxvt|st-256color|eterm)$/i

/** An application that hasn't asked for the text by then won't: what has the focus there takes no text. */
const PATIENCE_MS = 1500

function pasteWayOf({ names }: ApplicationWindow): PasteWay {
  if (names.some(name => OLD_TERMINAL.test(name)))
    return { selection: 'PRIMARY', keys: { kind: 'combo', modifiers: ['Shift'], key: 'Insert' } }
  const isTerminal = names.some(name => TERMINAL.test(name))
  const modifiers: HotkeyModifier[] = isTerminal ? ['CommandOrControl', 'Shift'] : ['CommandOrControl']
  return { selection: 'CLIPBOARD', keys: { kind: 'combo', modifiers, key: 'V' } }
}

/** Brings text into applications by way of the clipboard. */
export class Paste {
  readonly #clipboards: Record<Selection, BorrowedClipboard>
  readonly #windows: Windows
  readonly #typist: Typist

  constructor(connection: X11Connection, windows: Windows, typist: Typist) {
    this.#clipboards = {
      CLIPBOARD: new BorrowedClipboard(connection, 'CLIPBOARD'),
      PRIMARY: new BorrowedClipboard(connection, 'PRIMARY'),
    }
    this.#windows = windows
    this.#typist = typist
  }

  /**
   * Pastes into the window, which must have the focus. False when the application didn't take the text: then it
   * stays on the clipboard, for the user and for an application that was only slow.
   */
  async into(window: ApplicationWindow, text: string, { leavesText }: PasteOptions): Promise<boolean> {
    const { selection, keys } = pasteWayOf(window)
    const clipboard = this.#clipboards[selection]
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
    this.#typist.press(keys)
    const isTaken = await Promise.race([taken, delay(PATIENCE_MS, false)])
    if (!isTaken) clipboard.keep()
    return isTaken
  }

  async close(): Promise<void> {
    const areSafe = await Promise.all([this.#clipboards.CLIPBOARD.close(), this.#clipboards.PRIMARY.close()])
    if (!areSafe[0]) log('the clipboard is lost: this desktop has nothing that keeps it')
  }
}
