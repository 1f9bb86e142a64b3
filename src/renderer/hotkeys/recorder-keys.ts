// What the keys of a page say when no system program reads them for it.
import { type BareHotkey, resolveHotkeyKeyName } from '#shared/hotkeys/grammar'
import type { PrintedKeys } from './printed-keys'

/** The modifier keys by their place on the keyboard, and the hotkeys that they are by themselves. */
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

/** Null for a modifier, which is no hotkey until another key is pressed or it is released alone. */
export function acceleratorFromKeyEvent(event: PressedKey, printedKeys: PrintedKeys): string | null {
  if (MODIFIER_KEY_CODES.has(event.code)) return null
  const modifiers = [
    event.ctrlKey && 'CommandOrControl',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
  ].filter(Boolean)
  return [...modifiers, keyName(event, printedKeys)].join('+')
}

function keyName({ code, key }: PressedKey, printedKeys: PrintedKeys): string {
  const name = NAMES_BY_CODE.get(code)
  if (name) return name
  // The letter that is printed on the key. Where that is none of the Latin ones, the place of the key says it.
  if (/^[a-z]$/i.test(key)) return key.toUpperCase()
  const [, place] = /^(?:Key|Digit)(.)$/.exec(code) ?? []
  if (place) return place
  // With Shift, a key writes another sign than the one by which a hotkey calls it.
  const printed = printedKeys.get(code) ?? key
  return resolveHotkeyKeyName(printed) ?? (printed.length === 1 ? printed.toUpperCase() : printed)
}

/** Tells a modifier that is pressed and released alone from one that was held for another key. */
export class LoneModifier {
  readonly #held = new Set<string>()
  #candidate: string | null = null

  press(code: string): void {
    const isAlone = this.#held.size === 0 || this.#candidate === code
    this.#candidate = isAlone && MODIFIER_KEY_CODES.has(code) ? code : null
    this.#held.add(code)
  }

  /** The hotkey that the modifier is, when it was alone all the time. */
  release(code: string): BareHotkey | null {
    this.#held.delete(code)
    if (code !== this.#candidate) return null
    this.#candidate = null
    return MODIFIER_KEY_CODES.get(code)!
  }
}
