import { setTimeout as delay } from 'node:timers/promises'
import { AccessibilityBus, type AccessibleFocus } from './accessible-focus'
import { LENGTH_OF_END } from './text-at-cursor'
import type { ApplicationWindow } from './windows'

/** If the text before the cursor isn't known within this time, no space is put before the dictated text. */
const PATIENCE_MS = 100

/**
 * Reads the text before the cursor, as the focused program reports it to screen readers. It is requested only
 * for a dictation: GTK programs become slower as soon as another program listens to their events.
 */
export class ReportedText {
  #programs: AccessibilityBus | null = null
  #field: Promise<AccessibleFocus | null> = Promise.resolve(null)

  /** Starts the search for the focused field while the back end is still producing the text. */
  look(): void {
    // Reads no text if `NO_AT_BRIDGE` is set: users who want no accessibility bus set it for all programs.
    if (!process.env.NO_AT_BRIDGE) this.#field = this.#find().catch(() => null)
  }

  /** The end of the text before the cursor; empty when the program of this window doesn't report it. */
  async beforeCursor({ pid }: ApplicationWindow): Promise<string> {
    const text = this.#field.then(field => (field?.pid === pid ? field.textBefore(LENGTH_OF_END) : ''))
    return Promise.race([text.catch(() => ''), delay(PATIENCE_MS, '')])
  }

  async #find(): Promise<AccessibleFocus | null> {
    if (!this.#programs) {
      const programs = await AccessibilityBus.open()
      this.#programs = programs
      void programs.ended.then(() => {
        this.#programs = null
      })
    }
    return this.#programs.findFocus()
  }
}
