import { type ChildProcess, spawn } from 'node:child_process'
import type { Power, PowerEvent, Unsubscribe } from '../contract'
import { Listeners } from '../listeners'
import { watchLogin } from './login-manager'
import type { MessageBus } from './message-bus'
import { holdSession } from './session-manager'

/** What happens to the machine and its session, as the login manager tells it. */
export class SystemPower implements Power {
  readonly #listeners = new Map<PowerEvent, Listeners>()
  readonly #blockers = new Map<number, ChildProcess>()
  readonly #name: string
  #watch: Promise<MessageBus | null> | null = null
  #lastBlocker = 0

  constructor(name: string) {
    this.#name = name
  }

  on(event: PowerEvent, listener: () => void): Unsubscribe {
    this.#watch ??= watchLogin(seen => this.raise(seen)).catch(() => null)
    const listeners = this.#listeners.get(event) ?? new Listeners()
    this.#listeners.set(event, listeners)
    return listeners.add(listener)
  }

  /** Tells the listeners; also for tests, on machines without a login manager. */
  raise(event: PowerEvent): void {
    this.#listeners.get(event)?.emit()
  }

  startBlocker(): number {
    this.#lastBlocker += 1
    // The block lasts as long as the program that it is for; "cat" ends with its input, and so with us.
    const blocker = spawn(
      'systemd-inhibit',
      ['--what=idle:sleep', `--who=${this.#name}`, '--why=Dictation', '--mode=block', 'cat'],
      { stdio: ['pipe', 'ignore', 'ignore'] },
    )
    // Where nobody manages the machine's sleep there is nothing to hold back.
    blocker.on('error', () => {})
    blocker.stdin.on('error', () => {})
    blocker.unref()
    this.#blockers.set(this.#lastBlocker, blocker)
    return this.#lastBlocker
  }

  isBlockerStarted(id: number): boolean {
    return this.#blockers.has(id)
  }

  stopBlocker(id: number): void {
    this.#blockers.get(id)?.stdin?.end()
    this.#blockers.delete(id)
  }

  holdSession(reason: string): Unsubscribe {
    return holdSession(this.#name, reason)
  }

  /** Waits for nobody: a login manager that doesn't answer must not hold up a quit. */
  close(): void {
    for (const id of [...this.#blockers.keys()]) this.stopBlocker(id)
    void this.#watch?.then(bus => bus?.disconnect())
  }
}
