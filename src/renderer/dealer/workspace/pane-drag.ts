import type { DealerPaneState } from '#shared/dealer/records'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { PageApi } from '../../base/bridge/desktop-api'

/** The pointer has to move at least this far for a drag. Less is a click. */
export const DRAG_START_THRESHOLD_PX = 3

interface PaneDragOptions {
  api: PageApi
  pane: Pick<DealerPaneState, 'sourceId' | 'frameBounds'>
  /** The part of the window that panes can't leave. `null` until it is known. */
  area: Rectangle | null
  /** Counts the moves sent for each site, so that the helper process can ignore those that arrive late. */
  sentMoves: Map<DealerSourceId, number>
  /** The element of the pane. It is moved at once, without waiting for the helper process. */
  frame: HTMLElement
  onStarted: () => void
  /** Called when a drag ends, but not after a mere click or `stop`. */
  onEnded: () => void
}

/** A press on a pane's header until its release: moves the pane, and reports that to the helper process. */
export class PaneDrag {
  readonly #press: PointerEvent
  readonly #header: HTMLElement
  readonly #options: PaneDragOptions
  readonly #listeners = new AbortController()
  #bounds: Rectangle
  #hasStarted = false
  #nextMove: number | null = null

  constructor(press: PointerEvent, header: HTMLElement, options: PaneDragOptions) {
    this.#press = press
    this.#header = header
    this.#options = options
    this.#bounds = options.pane.frameBounds
    header.setPointerCapture(press.pointerId)
    void this.#tell('prepare', api => api.dealerDragPrepare({ sourceId: this.#sourceId }))

    const { signal } = this.#listeners
    const first = { capture: true, signal }
    window.addEventListener('pointermove', this.#follow, first)
    window.addEventListener('pointerup', this.#letGo, first)
    window.addEventListener('pointercancel', this.#cancel, first)
    window.addEventListener('blur', this.#cancel, { signal })
  }

  /** Ends the drag without reporting it, for example when the page is closed. */
  stop(): void {
    this.#listeners.abort()
    if (this.#nextMove !== null) cancelAnimationFrame(this.#nextMove)
    this.#nextMove = null
    const { pointerId } = this.#press
    if (this.#header.hasPointerCapture(pointerId)) this.#header.releasePointerCapture(pointerId)
  }

  get #sourceId(): DealerSourceId {
    return this.#options.pane.sourceId
  }

  get #isOver(): boolean {
    return this.#listeners.signal.aborted
  }

  readonly #follow = ({ clientX, clientY }: PointerEvent): void => {
    const way = { x: clientX - this.#press.clientX, y: clientY - this.#press.clientY }
    if (!this.#hasStarted) {
      if (Math.max(Math.abs(way.x), Math.abs(way.y)) < DRAG_START_THRESHOLD_PX) return
      void this.#start()
    }
    const { pane, area, frame } = this.#options
    const { x, y } = pane.frameBounds
    const wanted = { ...pane.frameBounds, x: x + way.x, y: y + way.y }
    this.#bounds = area ? clampToBounds(wanted, area) : wanted
    placeFrame(frame, this.#bounds)
    this.#nextMove ??= requestAnimationFrame(() => this.#sendMove())
  }

  async #start(): Promise<void> {
    this.#hasStarted = true
    this.#options.onStarted()
    const isHeard = await this.#tell('start', api => api.dealerDragStart({ sourceId: this.#sourceId }))
    if (!isHeard && !this.#isOver) this.#end()
  }

  #sendMove(): void {
    this.#nextMove = null
    const { sentMoves } = this.#options
    const sourceId = this.#sourceId
    const seq = (sentMoves.get(sourceId) ?? 0) + 1
    sentMoves.set(sourceId, seq)
    const move = { sourceId, frameBounds: this.#bounds, seq, rendererSentAt: preciseNow() }
    void this.#tell('move', api => api.dealerDragMove(move))
  }

  readonly #letGo = (): void => {
    const sourceId = this.#sourceId
    if (!this.#hasStarted) {
      this.stop()
      this.#options.api.dealerPaneAction({ sourceId, action: 'focus' }).catch(() => {})
      return
    }
    if (this.#nextMove !== null) {
      cancelAnimationFrame(this.#nextMove)
      this.#sendMove()
    }
    this.#end()
    const lastSeq = this.#options.sentMoves.get(sourceId) ?? 0
    const drop = { sourceId, finalFrameBounds: this.#bounds, lastSeq, rendererSentAt: preciseNow() }
    void this.#tell('commit', api => api.dealerDragCommit(drop))
  }

  readonly #cancel = (): void => {
    if (!this.#hasStarted) {
      this.stop()
      return
    }
    this.#end()
    void this.#tell('cancel', api => api.dealerDragCancel())
  }

  #end(): void {
    this.stop()
    this.#options.onEnded()
  }

  async #tell(what: string, send: (api: PageApi) => Promise<unknown>): Promise<boolean> {
    try {
      await send(this.#options.api)
      return true
    } catch (error) {
      console.error(`[nuv-renderer] dealer drag ${what} failed`, error)
      return false
    }
  }
}

export function placeFrame(frame: HTMLElement, { x, y, width, height }: Rectangle): void {
  Object.assign(frame.style, { translate: `${x}px ${y}px`, width: `${width}px`, height: `${height}px` })
}

/** Moves the frame into the bounds. A frame that is too large starts at their top left corner. */
export function clampToBounds(frame: Rectangle, bounds: Rectangle): Rectangle {
  const clamp = (start: number, length: number, first: number, room: number) =>
    Math.max(first, Math.min(start, first + room - length))
  return {
    ...frame,
    x: clamp(frame.x, frame.width, bounds.x, bounds.width),
    y: clamp(frame.y, frame.height, bounds.y, bounds.height),
  }
}

/** Milliseconds since 1970, with fractions. The helper process measures with the same clock. */
const preciseNow = () => performance.timeOrigin + performance.now()
