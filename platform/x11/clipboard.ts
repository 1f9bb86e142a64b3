import type { X11Connection } from './connection'
import { SelectionOwner, type TakenListener } from './selection-owner'
import { readSelection } from './selection-reader'

/** What lies on the clipboard: the bytes of every format by its name, such as "UTF8_STRING" or "image/png". */
export type ClipboardContents = Map<string, Uint8Array>

/** Answers about the selection itself, and orders to its owner: none of them holds content. */
const NOT_CONTENT = new Set([
  ...['TARGETS', 'TIMESTAMP', 'MULTIPLE', 'SAVE_TARGETS', 'DELETE', 'INSERT_PROPERTY', 'INSERT_SELECTION'],
  // Pictures by their place in the server's memory, which is gone with the program that drew them.
  ...['PIXMAP', 'BITMAP', 'DRAWABLE', 'COLORMAP'],
])

/** Owners offer one picture in a dozen encodings and make each when asked: seconds of work for the same pixels. */
const PICTURE = /^image\/(?!svg)/

/** PRIMARY holds what was selected last, without being copied. */
export type Selection = 'CLIPBOARD' | 'PRIMARY'

/** The clipboard of an X display. Reading and writing work for contents of any size. */
export class X11Clipboard {
  readonly #connection: X11Connection
  readonly #selection: Selection
  readonly #owner: SelectionOwner

  constructor(connection: X11Connection, selection: Selection = 'CLIPBOARD') {
    this.#connection = connection
    this.#selection = selection
    this.#owner = new SelectionOwner(connection, selection)
  }

  /** Whether it still holds what was written here last. */
  async isOurs(): Promise<boolean> {
    return (await this.#owner.ownContents()) !== null
  }

  async formats(): Promise<string[]> {
    const own = await this.#owner.ownContents()
    if (own) return [...own.keys()]
    const targets = await readSelection(this.#connection, this.#selection, 'TARGETS')
    if (!targets) return []
    const atoms = new Uint32Array(targets.slice().buffer)
    const names = await Promise.all(Array.from(atoms, atom => this.#connection.atomName(atom)))
    return names.filter(name => !NOT_CONTENT.has(name))
  }

  /** Null when the clipboard has nothing in this format. */
  async read(format: string): Promise<Uint8Array | null> {
    const own = await this.#owner.ownContents()
    if (own) return own.get(format) ?? null
    return readSelection(this.#connection, this.#selection, format)
  }

  /** Everything, to be put back later. Of a picture that comes in several encodings only the PNG is taken. */
  async readAll(): Promise<ClipboardContents> {
    const own = await this.#owner.ownContents()
    if (own) return new Map(own)
    const offered = await this.formats()
    const wanted = offered.includes('image/png')
      ? offered.filter(format => format === 'image/png' || !PICTURE.test(format))
      : offered
    const contents = await Promise.all(wanted.map(async format => [format, await this.read(format)] as const))
    return new Map(contents.filter((entry): entry is [string, Uint8Array] => entry[1] !== null))
  }

  /**
   * Replaces what the clipboard holds; nothing at all empties it. `onTaken` tells each time another program has
   * fetched one of the formats in full, so that a pasted text can make room for what was there before. Mind
   * that clipboard managers fetch too: the window's client tells them from the program that was meant.
   */
  write(contents: ClipboardContents, onTaken?: TakenListener): Promise<void> {
    return this.#owner.offer(contents, onTaken)
  }

  /**
   * The contents live in this process. Before it ends they go to the desktop's clipboard manager, where there
   * is one; answers whether they are safe (or weren't ours).
   */
  handOver(): Promise<boolean> {
    return this.#owner.handOver()
  }
}
