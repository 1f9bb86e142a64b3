import { formatHotkey } from '#shared/hotkeys/grammar'
import type { Keyboard } from '../../x11/keyboard'
import type { KeyPress } from './input-watch'
import type { SelectedText } from './selected-text'
import type { SelectingHand } from './selecting-hand'
import type { TextAtCursor } from './text-at-cursor'
import type { ApplicationWindow } from './windows'

const SELECTS =
  /^(CommandOrControl\+A|(CommandOrControl\+)?Shift\+(Left|Right|Up|Down|Home|End|PageUp|PageDown))$/
/** Copies, or looks something up in another window. */
const KEEPS_SELECTION = /^(CommandOrControl\+C|Alt\+(Shift\+)?Tab)$/
const ERASES = 'Backspace'

/** A key that is held down for longer repeats itself. */
const REPEATED_AFTER_MS = 200

interface EditedText {
  atCursor: TextAtCursor
  selected: SelectedText
  hand: SelectingHand
}

/** What the user's keys and clicks do to the text that they write. */
export class UserEdits {
  readonly #text: EditedText
  #erasing: KeyPress | null = null

  constructor(text: EditedText) {
    this.#text = text
  }

  /** `window` gets the key. */
  keyPressed(press: KeyPress, keyboard: Keyboard, window: ApplicationWindow | null): void {
    const { atCursor, selected } = this.#text
    const hotkey = keyboard.hotkeyOf(press)
    const name = hotkey && formatHotkey(hotkey)
    const typed = keyboard.characterOf(press)
    this.#erasing = name === ERASES ? press : null
    if (this.#erasing) atCursor.eraseLast()
    else if (typed !== null && window) atCursor.type(typed, window)
    else atCursor.forget()

    if (name && SELECTS.test(name)) selected.expectIn(window?.id ?? null)
    else if (!name || !KEEPS_SELECTION.test(name)) selected.drop(press.time)
  }

  keyReleased(code: number, time: number): void {
    const { code: erasing, time: since = 0 } = this.#erasing ?? {}
    if (code === erasing && time - since > REPEATED_AFTER_MS) this.#text.atCursor.forget()
  }

  buttonPressed(time: number): void {
    const { hand, selected } = this.#text
    selected.drop(time)
    hand.press(time)
  }

  buttonReleased(): void {
    const { hand, selected } = this.#text
    selected.expectIn(hand.release().catch(() => null))
  }
}
