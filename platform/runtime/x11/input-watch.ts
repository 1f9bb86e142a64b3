/// <reference path="../../x11/x11.d.ts" />
import { setTimeout as delay } from 'node:timers/promises'
import type { XEvent } from 'x11'
import { X11Connection } from '../../x11/connection'
import type { Keyboard, PhysicalKey } from '../../x11/keyboard'
import { LiveKeyboard } from '../../x11/live-keyboard'

export interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

/**
 * A key that has been held for longer counts as released: its release was probably lost together with the
 * keyboard that sent it.
 */
const LONGEST_HOLD_MS = 60_000

/** Mouse buttons that X11 reports when the wheel is turned. */
const WHEEL_BUTTONS = [4, 5, 6, 7]

/** A key going down, with the modifiers that were held before it. Times are the display server's. */
export interface KeyPress extends PhysicalKey {
  time: number
}

export interface InputListener {
  keyPressed(press: KeyPress): void
  keyReleased(code: number, time: number): void
  buttonPressed(time: number, isWheel: boolean): void
  buttonReleased(isWheel: boolean): void
}

/**
 * Reports every key and mouse button that the X server learns of, whichever application has the focus, and
 * keeps none from it. A key held down counts once.
 */
export class InputWatch {
  readonly #connection: X11Connection
  readonly #listener: InputListener
  readonly #held = new Map<number, number>()
  /** Keys sent by this program that the X server will report back. */
  readonly #own: string[] = []
  readonly #keyboard: LiveKeyboard

  private constructor(connection: X11Connection, keyboard: LiveKeyboard, listener: InputListener) {
    this.#connection = connection
    this.#keyboard = keyboard
    this.#listener = listener
    connection.onEvent(event => this.#receive(event))
  }

  /** Opens a connection of its own: the server hides a key's release from the one that has grabbed it. */
  static async open(listener: InputListener): Promise<InputWatch> {
    const connection = await X11Connection.open()
    const input = await connection.extension<InputExtension>('xinput')
    const watch = new InputWatch(connection, await LiveKeyboard.open(connection), listener)
    const mask = ['RawKeyPress', 'RawKeyRelease', 'RawButtonPress', 'RawButtonRelease']
    input.XISelectEvents(connection.root, { deviceId: input.AllMasterDevices, mask })
    return watch
  }

  /** Resolves when the connection has ended and nothing is reported any more. */
  get closed(): Promise<void> {
    return this.#connection.closed
  }

  get keyboard(): Keyboard {
    return this.#keyboard.now
  }

  /** Waits until the user has released all keys; false when that takes more than `patience` ms. */
  async keysAreUp(patience: number): Promise<boolean> {
    const deadline = performance.now() + patience
    while (await this.#isAnyKeyDown()) {
      if (performance.now() > deadline) return false
      await delay(5)
    }
    return true
  }

  /** Ignores the next event of a key, because this program is about to send it. */
  ignoreNext(code: number, isDown: boolean): void {
    this.#own.push(`${code} ${isDown}`)
  }

  close(): void {
    this.#connection.close()
  }

  #receive(event: XEvent): void {
    const code = event.detail as number
    const time = event.time as number
    const isWheel = WHEEL_BUTTONS.includes(code)
    if (event.name === 'XIRawButtonPress') this.#listener.buttonPressed(time, isWheel)
    else if (event.name === 'XIRawButtonRelease') this.#listener.buttonReleased(isWheel)
    else if (event.name === 'XIRawKeyPress') this.#press(code, time)
    else if (event.name === 'XIRawKeyRelease') this.#release(code, time)
  }

  #press(code: number, time: number): void {
    if (this.#isOwn(code, true)) return
    for (const [key, since] of this.#held) if (time - since > LONGEST_HOLD_MS) this.#held.delete(key)
    const modifiers = this.keyboard.modifiersOf(this.#held.keys())
    this.#held.set(code, time)
    this.#listener.keyPressed({ code, modifiers, time })
  }

  #release(code: number, time: number): void {
    if (this.#isOwn(code, false)) return
    this.#held.delete(code)
    this.#listener.keyReleased(code, time)
  }

  /**
   * Whether the user holds a key. Some machines have a key that is always down, so a key whose press wasn't
   * seen counts only if it is a modifier.
   */
  async #isAnyKeyDown(): Promise<boolean> {
    const { client } = this.#connection
    const keys = await this.#connection.ask<Buffer>(reply => client.QueryKeymap(reply))
    const isDown = (code: number) => ((keys[code >> 3] ?? 0) & (1 << (code & 7))) !== 0
    const down = Array.from({ length: keys.length * 8 }, (_, code) => code).filter(isDown)
    return down.some(code => this.#held.has(code)) || this.keyboard.modifiersOf(down) !== 0
  }

  #isOwn(code: number, isDown: boolean): boolean {
    const index = this.#own.indexOf(`${code} ${isDown}`)
    if (index >= 0) this.#own.splice(index, 1)
    return index >= 0
  }
}
