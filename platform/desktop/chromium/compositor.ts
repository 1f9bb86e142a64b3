import type { X11Connection } from '../../x11/connection'
import { Listeners } from '../listeners'

interface FixesExtension {
  SelectSelectionInput(window: number, selection: number, eventMask: number): void
}

/**
 * Mask of the events that report a new owner of a selection, or the end of the old one. A running compositor
 * owns a selection.
 */
const ALL_CHANGES = 1 | 2 | 4

/**
 * Tells whether a compositor is running: the program that draws all windows onto the screen. Only with one
 * can windows be partly transparent.
 */
export class Compositor {
  /** Emitted when a compositor has started or ended. */
  readonly changed = new Listeners()
  #isRunning = false

  static async follow(connection: X11Connection): Promise<Compositor> {
    const { client, root } = connection
    const [selection, fixes] = await Promise.all([
      connection.atom('_NET_WM_CM_S0'),
      connection.extension<FixesExtension>('fixes'),
    ])
    const compositor = new Compositor()
    connection.onEvent(event => {
      // Reports of a new owner have a `selectionTimestamp`, unlike answers to a request for the selection.
      const isChange = event.name === 'SelectionNotify' && event.selectionTimestamp !== undefined
      if (isChange && event.selection === selection) compositor.#setRunning(event.owner !== 0)
    })
    fixes.SelectSelectionInput(root, selection, ALL_CHANGES)
    const owner = await connection.ask<number>(reply => client.GetSelectionOwner(selection, reply))
    compositor.#setRunning(owner !== 0)
    return compositor
  }

  get isRunning(): boolean {
    return this.#isRunning
  }

  #setRunning(isRunning: boolean): void {
    if (isRunning === this.#isRunning) return
    this.#isRunning = isRunning
    this.changed.emit()
  }
}
