import { PNG_FORMAT, TEXT_FORMATS } from './clipboard-formats'
import type { X11Connection } from './connection'
import { descendsFrom, openProcessFinder } from './process-finder'
import { type OfferOptions, SelectionOwner } from './selection-owner'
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
const PICTURE = /^image\/(?!svg)|^application\/x-openoffice-(bitmap|emf|wmf|gdimetafile)/

/** An owner that takes longer for everything has hung, or would let a text wait for too long. */
const PATIENCE_FOR_ALL = 5000

/** Nobody waits for a program that hangs, and is about to go. */
const PATIENCE_AT_THE_END = 1500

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

  /** The window of the program that holds it; 0 when nothing is copied. */
  owner(): Promise<number> {
    return this.#owner.currentOwner()
  }

  isOwnWindow(window: number): boolean {
    return this.#owner.isOwn(window)
  }

  async formats(patience?: number): Promise<string[]> {
    const own = await this.#owner.ownContents()
    if (own) return [...own.keys()]
    const targets = await readSelection(this.#connection, this.#selection, 'TARGETS', patience)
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

  /**
   * Everything, to be put back later; `onMissed` tells what the owner didn't give in time. Of a picture that comes in
   * several encodings only the PNG is taken.
   */
  async readAll(onMissed?: (format: string) => void): Promise<ClipboardContents> {
    const own = await this.#owner.ownContents()
    if (own) return new Map(own)
    const deadline = performance.now() + PATIENCE_FOR_ALL
    const offered = await this.formats(PATIENCE_FOR_ALL)
    const hasPng = offered.includes(PNG_FORMAT)
    const wanted = offered.filter(format => format === PNG_FORMAT || !hasPng || !PICTURE.test(format))
    const contents: ClipboardContents = new Map()
    // One after another: an owner makes each when it is asked, and stands still meanwhile. Texts are made fastest.
    for (const format of wanted.toSorted((a, b) => Number(isText(b)) - Number(isText(a)))) {
      const patience = deadline - performance.now()
      const content =
        patience > 0 && (await readSelection(this.#connection, this.#selection, format, patience))
      if (content) contents.set(format, content)
      else if (performance.now() > deadline) onMissed?.(format)
    }
    return contents
  }

  /**
   * Replaces what the clipboard holds; nothing at all empties it. `onTaken` tells each time another program has
   * fetched one of the formats in full, so that a pasted text can make room for what was there before. Mind
   * that clipboard managers fetch too: the window's client tells them from the program that was meant. False when
   * another program has copied something meanwhile, which then stays.
   */
  write(contents: ClipboardContents, options?: OfferOptions): Promise<boolean> {
    return this.#owner.offer(contents, options)
  }

  /** What a program has copied, or one that it has started, goes with it: from now on it lies here. */
  async takeOver(pid: number): Promise<void> {
    const owner = await this.owner()
    const pidOf = await openProcessFinder(this.#connection)
    if (!owner || !(await descendsFrom(await pidOf(owner), pid))) return
    if (!(await this.formats(PATIENCE_AT_THE_END)).length) return
    const contents = await this.readAll()
    if (contents.size && (await this.owner()) === owner) await this.write(contents)
  }

  /** Settles when every program that has asked for something until now has its answer. */
  answered(): Promise<void> {
    return this.#owner.answered()
  }

  /**
   * The contents live in this process. Before it ends they go to the desktop's clipboard manager, where there
   * is one; answers whether they are safe (or weren't ours).
   */
  handOver(): Promise<boolean> {
    return this.#owner.handOver()
  }
}

function isText(format: string): boolean {
  return TEXT_FORMATS.includes(format)
}
