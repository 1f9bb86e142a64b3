import type { X11Connection } from '../../x11/connection'
import type { Windows } from './windows'

/**
 * Distance in pixels from which a movement of the mouse counts as a drag. During a simple click the hand
 * isn't quite still, either.
 */
const LEAST_DRAG = 4
const DOUBLE_CLICK_MS = 500
const SHIFT = 1

interface Pointer {
  rootX: number
  rootY: number
  keyMask: number
}

interface Click {
  time: number
  /**
   * Where the mouse button was pressed, and whether that may have been on a menu; `null` when the X server
   * couldn't tell.
   */
  place: Promise<(Pointer & { isInMenu: boolean }) | null>
}

/**
 * Tells whether the user selects text with the mouse. Programs also select the whole text of a field by
 * themselves, so that typing replaces it: when the field is clicked, or when it is the first one of a dialog.
 */
export class MouseSelection {
  readonly #connection: X11Connection
  readonly #windows: Windows
  #last: Click | null = null
  #before: Click | null = null

  constructor(connection: X11Connection, windows: Windows) {
    this.#connection = connection
    this.#windows = windows
  }

  press(time: number): void {
    this.#before = this.#last
    this.#last = { time, place: this.#place().catch(() => null) }
  }

  /**
   * Called when the mouse button is released. Resolves to the window in which the user may have selected
   * text; `null` when there is none.
   */
  async release(): Promise<number | null> {
    const [click, before] = [this.#last, this.#before]
    // Reads the focused window at once: one that the click opens gets the focus a moment later.
    const [window, from, to] = await Promise.all([this.#windows.focused(), click?.place, this.#pointer()])
    if (!click || !from) return null
    const isSecond = before !== null && click.time - before.time < DOUBLE_CLICK_MS
    const first = isSecond ? await before.place : null
    const isDoubleClick = first !== null && !areApart(first, from)
    const hasSelected = isDoubleClick || areApart(from, to) || (from.keyMask & SHIFT) !== 0 || from.isInMenu
    return hasSelected && window ? window.id : null
  }

  async #place(): Promise<Pointer & { isInMenu: boolean }> {
    const [pointer, window] = await Promise.all([this.#pointer(), this.#windows.underPointer()])
    // Notes whether the click hits a menu, because it may choose the entry that selects all text.
    return { ...pointer, isInMenu: window?.isManaged !== true }
  }

  #pointer(): Promise<Pointer> {
    const { client, root } = this.#connection
    return this.#connection.ask<Pointer>(reply => client.QueryPointer(root, reply))
  }
}

function areApart(one: Pointer, other: Pointer): boolean {
  return Math.hypot(one.rootX - other.rootX, one.rootY - other.rootY) >= LEAST_DRAG
}
