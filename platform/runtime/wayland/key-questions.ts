import { setTimeout as delay } from 'node:timers/promises'
import { askBus, type MessageBus, openMessageBus } from '../../desktop/system/message-bus'

const ASKING_PROGRAM = 'org.gnome.Settings.GlobalShortcutsProvider'
const ANSWERS_ARE_STORED_MS = 300

/**
 * Ends GNOME's program that asks the user about hotkeys. It stays for a minute after each question, and as
 * long as it runs it asks again for hotkeys that were just allowed: the first dictation would have neither
 * Escape nor arrow keys.
 */
export class KeyQuestions {
  readonly #showsWindow: (pid: number) => Promise<boolean>
  #bus: Promise<MessageBus | null> | null = null
  /** Bus connection of the program that asked about this application's hotkeys last; empty if none has. */
  #program = ''

  /** `showsWindow` tells whether a process has a window open at the moment. */
  constructor(showsWindow: (pid: number) => Promise<boolean>) {
    this.#showsWindow = showsWindow
  }

  /** Called after the desktop has asked about this application's hotkeys, whatever the answer. */
  async remember(): Promise<void> {
    this.#program = await this.#current()
  }

  /**
   * Whether allowed hotkeys can be taken without another question. If not yet, this ends the program that
   * asks, unless it is showing a question of another application.
   */
  async endProgram(): Promise<boolean> {
    if (!this.#program || (await this.#current()) !== this.#program) return true
    await delay(ANSWERS_ARE_STORED_MS)
    // Ignores errors when it ends GNOME's program, which may have exited by itself.
    await this.#endProgram().catch(() => {})
    return false
  }

  async end(): Promise<void> {
    const bus = await this.#bus
    bus?.disconnect()
  }

  #current(): Promise<string> {
    return this.#ask('GetNameOwner', ASKING_PROGRAM).then(String, () => '')
  }

  /**
   * Ends GNOME's program that asks about hotkeys, unless it has a window open. The desktop starts it again
   * for the next question.
   */
  async #endProgram(): Promise<void> {
    const pid = (await this.#ask('GetConnectionUnixProcessID', this.#program)) as number
    if (!(await this.#showsWindow(pid))) process.kill(pid)
  }

  async #ask(member: string, about: string): Promise<unknown> {
    this.#bus ??= openMessageBus('session')
    const bus = await this.#bus
    if (!bus) throw new Error('There is no session bus')
    return askBus(bus, member, about)
  }
}
