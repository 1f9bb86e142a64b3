// Turns keyboard events of the page into hotkeys. On macOS, the runtime program reports the hotkeys.
import { type BareHotkey, resolveHotkeyKeyName } from '#shared/hotkeys/grammar'
import type { PrintedKeys } from './printed-keys'

/** The hotkeys that consist of a single modifier key, by the code of the key. */
const MODIFIER_KEY_CODES: ReadonlyMap<string, BareHotkey> = new Map([
  ['MetaLeft', 'LeftCommand'],
  ['MetaRight', 'RightCommand'],
  ['AltLeft', 'LeftOption'],
  ['AltRight', 'RightOption'],
  ['ShiftLeft', 'LeftShift'],
  ['ShiftRight', 'RightShift'],
  ['ControlLeft', 'LeftControl'],
  ['ControlRight', 'RightControl'],
])

const NAMES_BY_CODE: ReadonlyMap<string, string> = new Map([
  ...['Space', 'Enter', 'Backspace', 'Delete', 'Escape', 'Tab'].map(name => [name, name] as const),
  ...['Up', 'Down', 'Left', 'Right'].map(name => [`Arrow${name}`, name] as const),
])

export type PressedKey = Pick<KeyboardEvent, 'code' | 'key' | 'ctrlKey' | 'altKey' | 'shiftKey'>

/**
 * Returns the hotkey for a pressed key and its modifiers. `null` for a modifier key, which is a hotkey only
 * if it is released without another key.
 */
export function acceleratorFromKeyEvent(event: PressedKey, printedKeys: PrintedKeys): string | null {
  if (MODIFIER_KEY_CODES.has(event.code)) return null
  const modifiers = [
    event.ctrlKey && 'CommandOrControl',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
  ].filter(Boolean)
  return [...modifiers, keyName(event, printedKeys)].join('+')
}

/**
 * The letter or digit on a key. For a key with another character, such as a Cyrillic letter, the one that a
 * US keyboard has in its place.
 */
export function letterOfKey({ code, key }: Pick<PressedKey, 'code' | 'key'>): string | undefined {
  return /^[a-z]$/i.test(key) ? key.toUpperCase() : /^(?:Key|Digit)(.)$/.exec(code)?.[1]
}

function keyName({ code, key }: PressedKey, printedKeys: PrintedKeys): string {
  const name = NAMES_BY_CODE.get(code)
  if (name) return name
  const letter = letterOfKey({ code, key })
  if (letter) return letter
  // A hotkey is named after the character that its key types without Shift. `key` may be the one with Shift.
  const printed = printedKeys.get(code) ?? key
  return resolveHotkeyKeyName(printed) ?? (printed.length === 1 ? printed.toUpperCase() : printed)
}

/** Finds out whether a modifier key was pressed and released alone, and not held for another key. */
export class LoneModifier {
  readonly #held = new Set<string>()
  #candidate: string | null = null

  press(code: string): void {
    const isAlone = this.#held.size === 0 || this.#candidate === code
    this.#candidate = isAlone && MODIFIER_KEY_CODES.has(code) ? code : null
    this.#held.add(code)
  }

  /** Returns the hotkey of a modifier key that was pressed alone. `null` for any other key. */
  release(code: string): BareHotkey | null {
    this.#held.delete(code)
    if (code !== this.#candidate) return null
    this.#candidate = null
    return MODIFIER_KEY_CODES.get(code)!
  }
}
