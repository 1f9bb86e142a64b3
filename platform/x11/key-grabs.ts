import type { XEvent } from 'x11'
import { formatHotkey, type ParsedHotkey } from '#shared/hotkeys/grammar'
import type { X11Connection } from './connection'
import { isNewLayout, Keyboard, type PhysicalKey } from './keyboard'

const ASYNCHRONOUS = 1

interface Grab {
  hotkey: ParsedHotkey
  key: PhysicalKey
  onPress: () => void
}

/** Keys that only we get, whichever application has the focus and whatever Caps Lock and Num Lock say. */
export class KeyGrabs {
  readonly #connection: X11Connection
  readonly #grabs = new Map<string, Grab>()
  #keyboard: Keyboard
  #lastRelease: XEvent | null = null

  private constructor(connection: X11Connection, keyboard: Keyboard) {
    this.#connection = connection
    this.#keyboard = keyboard
    connection.onEvent(event => {
      if (event.name === 'KeyPress') this.#press(event)
      if (event.name === 'KeyRelease') this.#lastRelease = event
      if (isNewLayout(event)) void this.#followLayout()
    })
  }

  static async open(connection: X11Connection): Promise<KeyGrabs> {
    return new KeyGrabs(connection, await Keyboard.read(connection))
  }

  /** Whether the keyboard can send this hotkey at all. */
  has(hotkey: ParsedHotkey): boolean {
    return this.#keyboard.find(hotkey) !== null
  }

  /** False when another program holds the key already, or the keyboard doesn't have it. */
  async grab(hotkey: ParsedHotkey, onPress: () => void): Promise<boolean> {
    const name = formatHotkey(hotkey)
    const key = this.#keyboard.find(hotkey)
    if (!key) return false
    this.release(hotkey)
    const grab = { hotkey, key, onPress }
    this.#grabs.set(name, grab)
    if (await this.#take(key)) return true
    // Released in the meantime, and perhaps grabbed anew: then this attempt has nothing left to give back.
    if (this.#grabs.get(name) === grab) this.release(hotkey)
    return false
  }

  release(hotkey: ParsedHotkey): void {
    const name = formatHotkey(hotkey)
    const grab = this.#grabs.get(name)
    if (!grab) return
    this.#grabs.delete(name)
    this.#letGo(grab.key)
  }

  releaseAll(): void {
    for (const { hotkey } of [...this.#grabs.values()]) this.release(hotkey)
  }

  async #take({ code, modifiers }: PhysicalKey): Promise<boolean> {
    const { client, root } = this.#connection
    const attempts = this.#keyboard
      .withLocks(modifiers)
      .map(state =>
        this.#connection.ask<void>(reply =>
          client.GrabKey(root, 0, state, code, ASYNCHRONOUS, ASYNCHRONOUS, reply),
        ),
      )
    const outcomes = await Promise.allSettled(attempts)
    return outcomes.every(({ status }) => status === 'fulfilled')
  }

  #letGo({ code, modifiers }: PhysicalKey): void {
    if (!this.#connection.isOpen) return
    for (const state of this.#keyboard.withLocks(modifiers))
      this.#connection.client.UngrabKey(this.#connection.root, code, state)
  }

  #press(event: XEvent): void {
    // A key held down repeats itself as a release and a press of the same moment.
    const isRepeated = event.keycode === this.#lastRelease?.keycode && event.time === this.#lastRelease?.time
    if (isRepeated) return
    const modifiers = this.#keyboard.withoutLocks(event.buttons as number)
    for (const { key, onPress } of [...this.#grabs.values()])
      if (key.code === event.keycode && key.modifiers === modifiers) onPress()
  }

  async #followLayout(): Promise<void> {
    // The connection may end meanwhile.
    const keyboard = await Keyboard.read(this.#connection).catch(() => this.#keyboard)
    for (const grab of this.#grabs.values()) {
      const key = keyboard.find(grab.hotkey)
      if (!key || (key.code === grab.key.code && key.modifiers === grab.key.modifiers)) continue
      this.#letGo(grab.key)
      grab.key = key
      void this.#take(key)
    }
    this.#keyboard = keyboard
  }
}
