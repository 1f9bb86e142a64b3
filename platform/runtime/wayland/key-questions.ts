import { setTimeout as delay } from 'node:timers/promises'
import { askBus, type MessageBus, openMessageBus } from '../../desktop/system/message-bus'

const ASKING_PROGRAM = 'org.gnome.Settings.GlobalShortcutsProvider'
const ANSWERS_ARE_STORED_MS = 300

/**
 * GNOME's program for questions about keys. It stays for a minute after each, and as long as it runs it asks again for what was
 * just allowed: the first dictation would have neither Escape nor arrows.
 */
export class KeyQuestions {
  readonly #showsWindow: (pid: number) => Promise<boolean>
  #bus: Promise<MessageBus | null> | null = null
  /** The connection of the one that has asked for us. */
  #program = ''

  /** `showsWindow`: whether a program shows one at the moment. */
  constructor(showsWindow: (pid: number) => Promise<boolean>) {
    this.#showsWindow = showsWindow
  }

  /** One was put, whatever the answer. */
  async remember(): Promise<void> {
    this.#program = await this.#current()
  }

  /** Whether keys come without a question. Until then the program is ended, unless it is asking for somebody else. */
  async areOver(): Promise<boolean> {
    if (!this.#program || (await this.#current()) !== this.#program) return true
    await delay(ANSWERS_ARE_STORED_MS)
    // It may have ended by itself.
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

  /** It starts anew for whoever calls it next. */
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
