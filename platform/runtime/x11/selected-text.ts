import { X11Clipboard } from '../../x11/clipboard'
import { decodeCopiedText } from '../../x11/clipboard-formats'
import type { X11Connection } from '../../x11/connection'
import type { TextSelection } from './accessible-focus'
import { pasteKeysOf } from './paste-keys'
import { onSelectionChanged } from './selection-changes'
import type { ApplicationWindow, Windows } from './windows'

/**
 * Reads the text that is selected in an application. In X11 applications it comes from the PRIMARY selection,
 * because a copy key would end the program in a terminal.
 */
export class SelectedText {
  readonly #connection: X11Connection
  readonly #windows: Windows
  readonly #primary: X11Clipboard
  #selectedAt = -1
  #droppedAt = 0
  /** When the user last pressed a key that keeps the selection. Some of these keys lead to another window. */
  #keptAt = 0
  /** The window in which a new selection counts as the user's; `null` when it counts as the program's. */
  #selectsIn: number | null | Promise<number | null> = null

  private constructor(connection: X11Connection, windows: Windows) {
    this.#connection = connection
    this.#windows = windows
    this.#primary = new X11Clipboard(connection, 'PRIMARY')
  }

  static async open(connection: X11Connection, windows: Windows): Promise<SelectedText> {
    const selected = new SelectedText(connection, windows)
    await onSelectionChanged(connection, 'PRIMARY', time => {
      selected.#selectedAt = time
    })
    return selected
  }

  /**
   * Called when the user has typed or clicked, which ends the selection. Browsers go on offering it even when
   * it is long gone, and a dictation isn't meant to change it then.
   */
  drop(time: number): void {
    this.#droppedAt = time
    this.#selectsIn = null
  }

  /** Called when the user has pressed a key that leaves the selection as it is. */
  keep(time: number): void {
    this.#keptAt = time
  }

  /**
   * Counts the next selection in this window as the user's. In any other window it is the program's, as in a
   * dialog that opens.
   */
  expectIn(windowId: number | null | Promise<number | null>): void {
    this.#selectsIn = windowId
  }

  /** The text that the user has selected in that application; empty when there is none. */
  async in(window: ApplicationWindow): Promise<string> {
    const selection = await this.#find(window)
    return selection && !selection.isPreselected ? selection.text : ''
  }

  /** Whether the program itself has selected text for the next input to replace, such as a file name. */
  async isToBeWrittenOver(window: ApplicationWindow): Promise<boolean> {
    return (await this.#find(window))?.isPreselected ?? false
  }

  async #find(window: ApplicationWindow): Promise<TextSelection | null> {
    const known = await this.#windows.selectionIn(window)
    if (known !== undefined) return known
    if (!(await this.#isOfferedBy(window))) return null
    const bytes = await this.#primary.read('UTF8_STRING')
    if (!bytes) return null
    const text = decodeCopiedText('UTF8_STRING', bytes)
    const selectsIn = await this.#selectsIn
    if (selectsIn === window.id) return { text, isPreselected: false }
    // Whether the program may have selected the text by itself: programs do so only with single lines, such
    // as names, and never in editors that insert beside a selection.
    const isReplaceable = !text.includes('\n') && !pasteKeysOf(window.names)?.keysToReplace
    // Ignores text that the user may have selected in another window of the same program.
    const isThere = selectsIn === null || (isReplaceable && this.#selectedAt > this.#keptAt)
    return isThere ? { text, isPreselected: isReplaceable } : null
  }

  async #isOfferedBy(window: ApplicationWindow): Promise<boolean> {
    if (this.#droppedAt > this.#selectedAt) return false
    const { client } = this.#connection
    const primary = await this.#connection.atom('PRIMARY')
    const owner = await this.#connection.ask<number>(reply => client.GetSelectionOwner(primary, reply))
    return owner !== 0 && (await this.#windows.pidOf(owner)) === window.pid
  }
}
