import { PNG_FORMAT, TEXT_FORMATS } from './clipboard-formats'
import type { X11Connection } from './connection'
import { descendsFrom, openProcessFinder } from './process-finder'
import { type OfferOptions, SelectionOwner } from './selection-owner'
import { readSelection } from './selection-reader'

/** Content of the clipboard: the bytes of each format by its name, such as "UTF8_STRING" or "image/png". */
export type ClipboardContents = Map<string, Uint8Array>

/** Clipboard formats that hold no content, but information about the selection or commands to its owner. */
const NOT_CONTENT = new Set([
  ...['TARGETS', 'TIMESTAMP', 'MULTIPLE', 'SAVE_TARGETS', 'DELETE', 'INSERT_PROPERTY', 'INSERT_SELECTION'],
  // Picture formats that aren't read: they refer to the X server's memory, freed when their program exits.
  ...['PIXMAP', 'BITMAP', 'DRAWABLE', 'COLORMAP'],
])

/**
 * Picture formats that aren't read if there is a PNG. Programs offer one picture in a dozen formats and
 * encode each on request, which takes seconds.
 */
const PICTURE = /^image\/(?!svg)|^application\/x-openoffice-(bitmap|emf|wmf|gdimetafile)/

/**
 * Time limit for reading all formats. After this time no further format is requested: the program that creates
 * them is blocked meanwhile.
 */
const PATIENCE_FOR_ALL = 5000

/** A program that needs longer for a single answer has hung for good. */
const PATIENCE_FOR_ONE = 10 * 60_000

/**
 * Time limit for the first answer when copied content is taken over from a program that is about to exit. A
 * program that takes longer has hung, and its content is lost.
 */
const PATIENCE_AT_THE_END = 1500

/** `PRIMARY` holds the text that the user selected last, without having copied it. */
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

  /** Whether the clipboard still holds the content that was last written through this object. */
  async isOurs(): Promise<boolean> {
    return (await this.#owner.ownContents()) !== null
  }

  /** The window of the program that owns the clipboard; 0 when nothing is copied. */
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

  /**
   * Reads the content in one format; `null` when the clipboard has nothing in this format, or its owner
   * doesn't deliver it in time.
   */
  async read(format: string): Promise<Uint8Array | null> {
    const own = await this.#owner.ownContents()
    if (own) return own.get(format) ?? null
    return readSelection(this.#connection, this.#selection, format)
  }

  /**
   * Reads the content in all formats, so that it can be restored later. Stops when the signal aborts, and calls
   * `onMissed` for each format that the owner hasn't delivered in time. If there is a PNG, the formats that
   * match `PICTURE` aren't read.
   */
  async readAll(
    signal = AbortSignal.timeout(PATIENCE_FOR_ALL),
    onMissed?: (format: string) => void,
  ): Promise<ClipboardContents> {
    const own = await this.#owner.ownContents()
    if (own) return new Map(own)
    const aborted = new Promise<null>(resolve => signal.addEventListener('abort', () => resolve(null)))
    const offered = (await Promise.race([this.formats(PATIENCE_FOR_ONE), aborted])) ?? []
    const deadline = performance.now() + PATIENCE_FOR_ALL
    const isLate = () => signal.aborted || performance.now() > deadline
    const hasPng = offered.includes(PNG_FORMAT)
    const wanted = offered.filter(format => format === PNG_FORMAT || !hasPng || !PICTURE.test(format))
    const contents: ClipboardContents = new Map()
    // One format after another: the owner creates each on request and is blocked meanwhile. Texts come first,
    // because they are created fastest.
    for (const format of wanted.toSorted((a, b) => Number(isText(b)) - Number(isText(a)))) {
      const read = () => readSelection(this.#connection, this.#selection, format, PATIENCE_FOR_ONE)
      const content = isLate() ? null : await Promise.race([read(), aborted])
      if (content) contents.set(format, content)
      else if (isLate()) onMissed?.(format)
    }
    return contents
  }

  /**
   * Replaces the content of the clipboard; an empty map clears it. `onTaken` is called whenever another
   * program has fetched a format completely, so that the old content can be restored after a paste. Clipboard
   * managers fetch formats, too: the window tells them from the program that was to paste. Resolves to false
   * when `isWanted` returns false, or when another program has copied something meanwhile, which then stays.
   */
  write(contents: ClipboardContents, options?: OfferOptions): Promise<boolean> {
    return this.#owner.offer(contents, options)
  }

  /**
   * Takes over the clipboard's content if the process `pid`, or one that it has started, has copied it.
   * Otherwise the content would disappear when that process exits.
   */
  async takeOver(pid: number): Promise<void> {
    const owner = await this.owner()
    const pidOf = await openProcessFinder(this.#connection)
    if (!owner || !(await descendsFrom(await pidOf(owner), pid))) return
    if (!(await this.formats(PATIENCE_AT_THE_END)).length) return
    const contents = await this.readAll()
    if (contents.size && (await this.owner()) === owner) await this.write(contents)
  }

  /** Resolves when all requests for content that other programs have sent until now are answered. */
  answered(): Promise<void> {
    return this.#owner.answered()
  }

  /**
   * Gives the copied content to the desktop's clipboard manager, because it would disappear with this
   * process. Resolves to false when it would still get lost, and to true also when the clipboard belongs to
   * another program.
   */
  handOver(): Promise<boolean> {
    return this.#owner.handOver()
  }
}

function isText(format: string): boolean {
  return TEXT_FORMATS.includes(format)
}
