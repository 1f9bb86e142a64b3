import type { XEvent } from 'x11'
import {
  BARE_HOTKEYS,
  HOTKEY_KEY_NAMES,
  type HotkeyModifier,
  type ParsedHotkey,
} from '#shared/hotkeys/grammar'
import type { X11Connection } from './connection'

/** Modifier bits of the core protocol that mean the same on every keyboard. */
const SHIFT = 1
const CAPS_LOCK = 2
const CONTROL = 4
const ALT = 8
const MODIFIERS: readonly (readonly [HotkeyModifier, number])[] = [
  ['CommandOrControl', CONTROL],
  ['Alt', ALT],
  ['Shift', SHIFT],
]

const NUM_LOCK_SYMBOL = 0xff7f

/** The symbols of the keys whose names are not the character they write. */
const SYMBOLS: Record<string, number> = {
  Space: 0x20,
  Enter: 0xff0d,
  Escape: 0xff1b,
  Tab: 0xff09,
  Backspace: 0xff08,
  Delete: 0xffff,
  Insert: 0xff63,
  Home: 0xff50,
  Left: 0xff51,
  Up: 0xff52,
  Right: 0xff53,
  Down: 0xff54,
  PageUp: 0xff55,
  PageDown: 0xff56,
  End: 0xff57,
  LeftShift: 0xffe1,
  RightShift: 0xffe2,
  LeftControl: 0xffe3,
  RightControl: 0xffe4,
  LeftOption: 0xffe9,
  RightOption: 0xffea,
  LeftCommand: 0xffeb,
  RightCommand: 0xffec,
}
const FIRST_FUNCTION_KEY = 0xffbe

const KEYBOARD_LAYOUT = 1

/** Another layout has other keys for the same letters. */
export function isNewLayout({ name, request }: XEvent): boolean {
  return name === 'MappingNotify' && request === KEYBOARD_LAYOUT
}

/** A key of this keyboard with the modifiers held down. */
export interface PhysicalKey {
  code: number
  modifiers: number
}

/** How the user's keyboard is laid out at the moment. */
export class Keyboard {
  readonly #firstCode: number
  readonly #symbols: number[][]
  /** For each modifier bit the keys that set it. */
  readonly #modifierKeys: number[][]
  readonly #numLock: number

  private constructor(firstCode: number, symbols: number[][], modifierKeys: number[][], numLock: number) {
    this.#firstCode = firstCode
    this.#symbols = symbols
    this.#modifierKeys = modifierKeys
    this.#numLock = numLock
  }

  static async read(connection: X11Connection): Promise<Keyboard> {
    const { min_keycode: first, max_keycode: last } = connection.display
    const [symbols, modifiers] = await Promise.all([
      connection.ask<number[][]>(reply =>
        connection.client.GetKeyboardMapping(first, last - first + 1, reply),
      ),
      connection.ask<number[][]>(reply => connection.client.GetModifierMapping(reply)),
    ])
    const numLockCode = first + symbols.findIndex(([symbol]) => symbol === NUM_LOCK_SYMBOL)
    const numLock = modifiers.findIndex(codes => codes.includes(numLockCode))
    return new Keyboard(first, symbols, modifiers, numLock < 0 ? 0 : 1 << numLock)
  }

  /** Null when the keyboard has no such key, or the server never learns of it, as with Fn. */
  find(hotkey: ParsedHotkey): PhysicalKey | null {
    const held = hotkey.kind === 'combo' ? hotkey.modifiers : []
    const code = this.#codeOf(hotkey.key)
    if (code === null || held.includes('Fn')) return null
    const modifiers = MODIFIERS.reduce((bits, [name, bit]) => (held.includes(name) ? bits | bit : bits), 0)
    return { code, modifiers }
  }

  /** The hotkey that a key makes with these modifiers; null when it has no name in the grammar. */
  hotkeyOf({ code, modifiers }: PhysicalKey): ParsedHotkey | null {
    const isMeant = (name: string) => this.#codeOf(name) === code
    const bare = BARE_HOTKEYS.find(isMeant)
    if (bare) return { kind: 'bare', key: bare }
    const key = HOTKEY_KEY_NAMES.find(isMeant)
    return key
      ? {
          kind: 'combo',
          modifiers: MODIFIERS.filter(([, bit]) => modifiers & bit).map(([name]) => name),
          key,
        }
      : null
  }

  /** The modifiers that these keys give while they are down, without the locks. */
  modifiersOf(codes: Iterable<number>): number {
    let modifiers = 0
    for (const code of codes)
      this.#modifierKeys.forEach((keys, bit) => {
        if (keys.includes(code)) modifiers |= 1 << bit
      })
    return this.withoutLocks(modifiers)
  }

  /** The same modifiers with every state of Caps Lock and Num Lock. */
  withLocks(modifiers: number): number[] {
    return [...new Set([0, CAPS_LOCK, this.#numLock, CAPS_LOCK | this.#numLock])].map(
      locks => modifiers | locks,
    )
  }

  /** Modifiers as an event reports them, without the locks and the pointer's buttons. */
  withoutLocks(state: number): number {
    return state & 0xff & ~(CAPS_LOCK | this.#numLock)
  }

  #codeOf(name: string): number | null {
    const symbol = symbolOf(name)
    if (symbol === undefined) return null
    const first = this.#symbols.findIndex(symbols => symbols[0] === symbol)
    // Latin letters may stand in the second layout of a keyboard whose first is Greek or Russian.
    const index = first >= 0 ? first : this.#symbols.findIndex(symbols => symbols.includes(symbol))
    return index < 0 ? null : this.#firstCode + index
  }
}

function symbolOf(key: string): number | undefined {
  if (key.length === 1) return key.toLowerCase().charCodeAt(0)
  const functionKey = /^F(\d+)$/.exec(key)
  return functionKey ? FIRST_FUNCTION_KEY + Number(functionKey[1]) - 1 : SYMBOLS[key]
}
