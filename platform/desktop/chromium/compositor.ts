import type { X11Connection } from '../../x11/connection'
import { Listeners } from '../listeners'

interface FixesExtension {
  SelectSelectionInput(window: number, selection: number, eventMask: number): void
}

/** A new owner, or the end of the old one. */
const ALL_CHANGES = 1 | 2 | 4

/** The program that draws the screen itself, where there is one: only then can windows be clear in parts. */
export class Compositor {
  /** One has come or gone. */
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
      // The answer to a request for a selection has the same name, but no such time.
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
