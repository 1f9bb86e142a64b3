import { setTimeout as delay } from 'node:timers/promises'
import { AccessibilityBus, type AccessibleFocus } from './accessible-focus'
import { LENGTH_OF_END } from './text-at-cursor'
import type { ApplicationWindow } from './windows'

/** A text that is ready to be inserted waits no longer for the program's answer. */
const PATIENCE_MS = 100

/**
 * The text before the cursor as the program in front tells screen readers. It is asked only for a dictation: GTK programs
 * become slower as soon as another program listens to their events.
 */
export class ToldText {
  #programs: Promise<AccessibilityBus> | null = null
  #field: Promise<AccessibleFocus | null> = Promise.resolve(null)

  /** Looks for the field in focus, while the speech still becomes a text. */
  look(): void {
    // Users who want no accessibility bus set this variable for all programs.
    if (!process.env.NO_AT_BRIDGE) this.#field = this.#find().catch(() => null)
  }

  /** Empty when the program in this window doesn't tell. */
  async beforeCursor({ pid }: ApplicationWindow): Promise<string> {
    const text = this.#field.then(field => (field?.pid === pid ? field.textBefore(LENGTH_OF_END) : ''))
    return Promise.race([text.catch(() => ''), delay(PATIENCE_MS, '')])
  }

  async #find(): Promise<AccessibleFocus | null> {
    this.#programs ??= this.#open()
    return (await this.#programs).findFocus()
  }

  async #open(): Promise<AccessibilityBus> {
    const forget = () => {
      this.#programs = null
    }
    const programs = await AccessibilityBus.open().catch(error => {
      forget()
      throw error
    })
    void programs.ended.then(forget)
    return programs
  }
}
