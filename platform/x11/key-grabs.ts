import type { XEvent } from 'x11'
import { formatHotkey, type ParsedHotkey } from '#shared/hotkeys/grammar'
import type { X11Connection } from './connection'
import type { PhysicalKey } from './keyboard'
import { LiveKeyboard } from './live-keyboard'

const ASYNCHRONOUS = 1

interface Grab {
  hotkey: ParsedHotkey
  key: PhysicalKey
  onPress: () => void
}

/**
 * Grabs hotkeys, so that only Nuvra gets them, whichever application has the focus and whatever the state of
 * Caps Lock and Num Lock.
 */
export class KeyGrabs {
  readonly #connection: X11Connection
  readonly #grabs = new Map<string, Grab>()
  readonly #keyboard: LiveKeyboard
  #lastRelease: XEvent | null = null

  private constructor(connection: X11Connection, keyboard: LiveKeyboard) {
    this.#connection = connection
    this.#keyboard = keyboard
    connection.onEvent(event => {
      if (event.name === 'KeyPress') this.#press(event)
      if (event.name === 'KeyRelease') this.#lastRelease = event
    })
    keyboard.onChange = () => this.#followKeys()
  }

  static async open(connection: X11Connection): Promise<KeyGrabs> {
    return new KeyGrabs(connection, await LiveKeyboard.open(connection))
  }

  /** Whether the keyboard can send this hotkey at all. */
  has(hotkey: ParsedHotkey): boolean {
    return this.#keyboard.now.find(hotkey) !== null
  }

  /** Resolves to false when another program has already grabbed the key, or the keyboard doesn't have it. */
  async grab(hotkey: ParsedHotkey, onPress: () => void): Promise<boolean> {
    const name = formatHotkey(hotkey)
    const key = this.#keyboard.now.find(hotkey)
    if (!key) return false
    this.release(hotkey)
    const grab = { hotkey, key, onPress }
    this.#grabs.set(name, grab)
    if (await this.#take(key)) return true
    // Removes the failed grab, unless the hotkey was released meanwhile, and perhaps grabbed again.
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

  /**
   * Presses keys for the focused application. Grabs are released for that moment, so that the application
   * also gets keys that are grabbed here. The X server handles requests in order, so no other program can
   * grab a key in between.
   */
  pressWithoutGrabs(press: () => void): void {
    const keys = [...this.#grabs.values()].map(({ key }) => key)
    for (const key of keys) this.#letGo(key)
    press()
    for (const key of keys) void this.#take(key)
  }

  async #take({ code, modifiers }: PhysicalKey): Promise<boolean> {
    const { client, root } = this.#connection
    const attempts = this.#keyboard.now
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
    for (const state of this.#keyboard.now.withLocks(modifiers))
      this.#connection.client.UngrabKey(this.#connection.root, code, state)
  }

  #press(event: XEvent): void {
    // Ignores repeated presses: while a key is held, X11 sends a release and a press with the same time.
    const isRepeated = event.keycode === this.#lastRelease?.keycode && event.time === this.#lastRelease?.time
    if (isRepeated) return
    const modifiers = this.#keyboard.now.withoutLocks(event.buttons as number)
    for (const { key, onPress } of [...this.#grabs.values()])
      if (key.code === event.keycode && key.modifiers === modifiers) onPress()
  }

  #followKeys(): void {
    const moved = [...this.#grabs.values()].filter(({ hotkey, key }) => {
      const { code } = this.#keyboard.now.find(hotkey) ?? key
      return code !== key.code
    })
    // Releases all former keys before it grabs new ones: one hotkey may have moved to the key of another.
    for (const { key } of moved) this.#letGo(key)
    for (const grab of moved) {
      grab.key = this.#keyboard.now.find(grab.hotkey) ?? grab.key
      void this.#take(grab.key)
    }
  }
}
