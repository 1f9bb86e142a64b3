/// <reference path="./x11.d.ts" />
import type { XEvent } from 'x11'
import type { X11Connection } from './connection'
import { Keyboard, type KeySymbols } from './keyboard'

/** The keyboard extension of the package `x11`. It lacks the request for the symbols of the keys. */
interface KeyboardExtension {
  majorOpcode: number
  UseCoreKbd: number
  EventType: { NewKeyboardNotify: number; MapNotify: number; StateNotify: number }
  SelectEvents(
    device: number,
    affected: number,
    cleared: number,
    selected: number,
    affectedMaps: number,
    selectedMaps: number,
    details: { stateNotify: [affected: number, selected: number] },
  ): void
  GetState(device: number, reply: (error: Error | null, state?: { group: number }) => boolean): void
}

const GET_MAP = 8
const SYMBOLS = 2
const MODIFIERS = 4
const ACTIVE_LAYOUT = 0x10

/** The user's keyboard, kept up to date when they switch to another layout or configure new ones. */
export class LiveKeyboard {
  /** Called when letters may have moved to other keys. */
  onChange = () => {}
  readonly #connection: X11Connection
  readonly #extension: KeyboardExtension
  #now = new Keyboard([], [], 0)
  #layout = 0

  private constructor(connection: X11Connection, extension: KeyboardExtension) {
    this.#connection = connection
    this.#extension = extension
    connection.onEvent(event => this.#receive(event))
  }

  static async open(connection: X11Connection): Promise<LiveKeyboard> {
    const extension = await connection.extension<KeyboardExtension>('xkb')
    const { NewKeyboardNotify, MapNotify, StateNotify } = extension.EventType
    const maps = SYMBOLS | MODIFIERS
    const events = NewKeyboardNotify | MapNotify | StateNotify
    extension.SelectEvents(extension.UseCoreKbd, events, 0, NewKeyboardNotify, maps, maps, {
      stateNotify: [ACTIVE_LAYOUT, ACTIVE_LAYOUT],
    })
    const keyboard = new LiveKeyboard(connection, extension)
    await keyboard.#read()
    return keyboard
  }

  get now(): Keyboard {
    return this.#now
  }

  #receive({ name, group }: XEvent): void {
    if (name === 'XkbStateNotify') {
      this.#layout = group as number
      this.#change(this.#now.withLayout(this.#layout))
    }
    // Errors are ignored: reading fails when the connection is closed meanwhile.
    if (name === 'XkbEvent') void this.#read().catch(() => {})
  }

  #change(keyboard: Keyboard): void {
    this.#now = keyboard
    this.onChange()
  }

  async #read(): Promise<void> {
    const { client } = this.#connection
    const [keys, modifierKeys] = await Promise.all([
      this.#connection.ask<KeySymbols[]>(reply => this.#askForSymbols(reply)),
      this.#connection.ask<number[][]>(reply => client.GetModifierMapping(reply)),
      this.#connection.ask<void>(reply =>
        this.#extension.GetState(this.#extension.UseCoreKbd, (error, state) => {
          // Store the layout before the other replies: the next event may already report another layout.
          if (state) this.#layout = state.group
          return reply(error, undefined)
        }),
      ),
    ])
    this.#change(new Keyboard(keys, modifierKeys, this.#layout))
  }

  /** Requests the symbols of all keys. The core protocol's request mixes up more than two layouts. */
  #askForSymbols(reply: (error: Error | null, keys: KeySymbols[]) => boolean): void {
    const { client } = this.#connection
    const request = Buffer.alloc(28)
    request.writeUInt8(this.#extension.majorOpcode, 0)
    request.writeUInt8(GET_MAP, 1)
    request.writeUInt16LE(request.length / 4, 2)
    request.writeUInt16LE(this.#extension.UseCoreKbd, 4)
    request.writeUInt16LE(SYMBOLS, 6)
    client.seq_num++
    client.replies[client.seq_num] = [readSymbols, reply]
    client.pack_stream.put(request)
    client.pack_stream.submit(true)
  }
}

/**
 * Reads the symbols of all keys from the X server's reply, and indexes them by key code. `map` begins after
 * the first 8 bytes of the reply.
 */
function readSymbols(map: Buffer): KeySymbols[] {
  const firstCode = map.readUInt8(9)
  const count = map.readUInt8(12)
  const keys: KeySymbols[] = []
  let offset = 32
  for (let code = firstCode; code < firstCode + count; code++) {
    const layouts = map.readUInt8(offset + 4) & 0xf
    const levels = map.readUInt8(offset + 5)
    const total = map.readUInt16LE(offset + 6)
    offset += 8
    const symbolAt = (index: number) => map.readUInt32LE(offset + index * 4)
    keys[code] = Array.from({ length: layouts }, (_, layout) =>
      Array.from({ length: levels }, (_, level) => symbolAt(layout * levels + level)),
    )
    offset += total * 4
  }
  return keys
}
