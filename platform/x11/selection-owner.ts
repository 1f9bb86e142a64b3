import x11, { type XEvent } from 'x11'
import type { X11Connection } from './connection'
import { HelperWindow } from './helper-window'

/** Larger contents go out in pieces of this size. */
const PIECE = 128 * 1024

/** A program that takes no further piece for so long won't come back for it. */
const PATIENCE = 5000

/** The clipboard manager may need a moment to take everything. */
const HAND_OVER = 2000

const REMOVED = 1

interface Transfer {
  pieces: Buffer[]
  type: number
  done(): void
  expiry: NodeJS.Timeout
}

/** Told when a program has fetched a format in full, or the list of them, "TARGETS"; `window` is where it wanted it. */
export type TakenListener = (format: string, window: number) => void

export interface OfferOptions {
  onTaken?: TakenListener
  /** Asked when all that other programs have taken before is known. */
  isWanted?(): boolean
}

/** Holds the contents of a selection and gives them to every program that asks. */
export class SelectionOwner {
  readonly #connection: X11Connection
  readonly #selection: string
  readonly #transfers = new Map<string, Transfer>()
  #window: HelperWindow | null = null
  /** The next contents lie there: LibreOffice looks at the clipboard only when another window has it. */
  #nextWindow: HelperWindow | null = null
  /** What was offered last. */
  #contents: ReadonlyMap<string, Uint8Array> = new Map()
  #onTaken: TakenListener | undefined
  #answers: Promise<unknown> = Promise.resolve()

  constructor(connection: X11Connection, selection: string) {
    this.#connection = connection
    this.#selection = selection
  }

  isOwn(window: number): boolean {
    return [this.#window, this.#nextWindow].some(own => own?.id === window)
  }

  /** Settles when every program that has asked until now has its answer. */
  async answered(): Promise<void> {
    await this.#answers
  }

  /** Null while another program has the selection. The server is asked: its news of a loss may be outdated. */
  async ownContents(): Promise<ReadonlyMap<string, Uint8Array> | null> {
    return this.#window && this.isOwn(await this.currentOwner()) ? this.#contents : null
  }

  /** False when it isn't wanted any more, or when another program takes the selection at this very moment. */
  async offer(contents: Map<string, Uint8Array>, { onTaken, isWanted }: OfferOptions = {}): Promise<boolean> {
    const selection = await this.#connection.atom(this.#selection)
    this.#nextWindow ??= this.#open()
    const window = this.#nextWindow
    const now = await window.serverTime()
    if (isWanted?.() === false) return false
    // Another call may have come first.
    if (this.#window !== window) this.#nextWindow = this.#window
    this.#window = window
    this.#contents = new Map(contents)
    this.#onTaken = onTaken
    // The server refuses a time before that of the last owner, who may have come in the same millisecond.
    this.#connection.client.SetSelectionOwner(window.id, selection, isWanted ? now - 1 : now)
    return this.isOwn(await this.currentOwner())
  }

  /** Asks the desktop's clipboard manager to keep the contents; answers whether nothing can be lost. */
  async handOver(): Promise<boolean> {
    const window = this.#window
    if (!window || !(await this.ownContents())?.size) return true
    const { client } = this.#connection
    const manager = await this.#connection.atom('CLIPBOARD_MANAGER')
    if (!(await this.#connection.ask<number>(reply => client.GetSelectionOwner(manager, reply)))) return false
    const saveTargets = await this.#connection.atom('SAVE_TARGETS')
    const saved = window.next(
      ({ name, selection }) => name === 'SelectionNotify' && selection === manager,
      HAND_OVER,
    )
    client.ConvertSelection(window.id, manager, saveTargets, saveTargets, 0)
    return Boolean((await saved)?.property)
  }

  /** The window that stands for the selection; 0 when nothing is selected. */
  async currentOwner(): Promise<number> {
    const selection = await this.#connection.atom(this.#selection)
    return this.#connection.ask(reply => this.#connection.client.GetSelectionOwner(selection, reply))
  }

  #open(): HelperWindow {
    if (!this.#window) this.#connection.onEvent(event => this.#receive(event))
    return new HelperWindow(this.#connection)
  }

  #receive(event: XEvent): void {
    if (event.name === 'SelectionRequest' && this.isOwn(event.owner as number))
      this.#answers = Promise.all([this.#answers, this.#answer(event)])
    if (event.name === 'PropertyNotify' && event.state === REMOVED) this.#sendPiece(event)
  }

  async #answer(request: XEvent): Promise<void> {
    const { requestor, selection, target, time } = request as unknown as Record<string, number>
    // Old programs leave the choice of the property to the owner.
    const property = (request.property as number) || target!
    const isGiven = await this.#give(requestor!, target!, property).catch(() => false)
    if (!this.#connection.isOpen) return
    this.#connection.client.SendEvent(requestor!, 0, 0, {
      name: 'SelectionNotify',
      requestor,
      selection,
      target,
      time,
      property: isGiven ? property : 0,
    })
  }

  /** Lays the content down where the program wants it; false when there is none of this kind. */
  async #give(requestor: number, target: number, property: number): Promise<boolean> {
    const { client } = this.#connection
    const contents = this.#contents
    const format = await this.#connection.atomName(target)
    if (format === 'TARGETS') {
      const names = ['TARGETS', 'MULTIPLE', ...contents.keys()]
      const atoms = await Promise.all(names.map(name => this.#connection.atom(name)))
      client.ChangeProperty(0, requestor, property, await this.#connection.atom('ATOM'), 32, atoms)
      this.#onTaken?.(format, requestor)
      return true
    }
    if (format === 'MULTIPLE') return this.#giveSeveral(requestor, property)

    const content = contents.get(format)
    if (!content) return false
    const bytes = Buffer.from(content.buffer, content.byteOffset, content.byteLength)
    const taken = this.#onTaken
    if (bytes.length <= PIECE) {
      client.ChangeProperty(0, requestor, property, target, 8, bytes)
      taken?.(format, requestor)
    } else {
      this.#startTransfer(requestor, property, target, bytes, () => taken?.(format, requestor))
      const incremental = await this.#connection.atom('INCR')
      client.ChangeProperty(0, requestor, property, incremental, 32, [bytes.length])
    }
    return true
  }

  /** The property lists pairs of target and property; a pair that can't be served gets no property. */
  async #giveSeveral(requestor: number, property: number): Promise<boolean> {
    const { client } = this.#connection
    const { data, type } = await this.#connection.ask<{ data: Buffer; type: number }>(reply =>
      client.GetProperty(0, requestor, property, 0, 0, 1024, reply),
    )
    const pairs = Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4))
    for (let index = 0; index + 1 < pairs.length; index += 2)
      if (!(await this.#give(requestor, pairs[index]!, pairs[index + 1]!))) pairs[index + 1] = 0
    client.ChangeProperty(0, requestor, property, type, 32, pairs)
    return true
  }

  #startTransfer(requestor: number, property: number, type: number, bytes: Buffer, done: () => void): void {
    const key = `${requestor} ${property}`
    const pieces: Buffer[] = []
    for (let start = 0; start < bytes.length; start += PIECE)
      pieces.push(bytes.subarray(start, start + PIECE))
    clearTimeout(this.#transfers.get(key)?.expiry)
    const expiry = setTimeout(() => this.#transfers.delete(key), PATIENCE).unref()
    this.#transfers.set(key, { pieces, type, done, expiry })
    this.#connection.client.ChangeWindowAttributes(requestor, { eventMask: x11.eventMask.PropertyChange! })
  }

  /** The program has taken a piece, and so removed it: lay down the next, and an empty one at the end. */
  #sendPiece({ wid, atom }: XEvent): void {
    const key = `${wid} ${atom}`
    const transfer = this.#transfers.get(key)
    if (!transfer) return
    const { pieces, type, expiry, done } = transfer
    const piece = pieces.shift()
    this.#connection.client.ChangeProperty(
      0,
      wid as number,
      atom as number,
      type,
      8,
      piece ?? Buffer.alloc(0),
    )
    if (piece) {
      expiry.refresh()
      return
    }
    clearTimeout(expiry)
    this.#transfers.delete(key)
    done()
  }
}
