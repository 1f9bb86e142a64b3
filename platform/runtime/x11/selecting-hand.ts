import type { X11Connection } from '../../x11/connection'
import type { Windows } from './windows'

/** A hand that only clicks isn't quite still. */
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
  /** Null when the display is gone. */
  place: Promise<(Pointer & { isInMenu: boolean }) | null>
}

/**
 * Tells whether the user selects with the mouse. Programs select whole fields as well, to be written over: those that are
 * clicked on, and the first ones of dialogs.
 */
export class SelectingHand {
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

  /** The button came up: gives the window in which the user may have selected something. */
  async release(): Promise<number | null> {
    const [click, before] = [this.#last, this.#before]
    // What a click opens takes the keys a moment later.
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
    // One of its entries selects all.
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
