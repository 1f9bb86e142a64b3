import { type ChildProcess, spawn } from 'node:child_process'
import { setTimeout as delay } from 'node:timers/promises'
import type { Power, PowerEvent, Unsubscribe } from '../contract'
import { Listeners } from '../listeners'
import { watchLogin } from './login-manager'
import { watchScreenSavers } from './screen-savers'
import { holdSession, keepScreenOpen } from './session-manager'

const REASON = 'Dictation'

interface Blocker {
  program: ChildProcess
  letScreenGo: Unsubscribe
}

/** Finds out from the X display whether the screen is locked. */
export interface DisplayLocks {
  /**
   * Reports screen lockers that tell neither the login manager nor the session bus. Resolves to a function
   * that stops watching.
   */
  watch(follow: (locker: string, isLocked: boolean) => void): Promise<Unsubscribe>
  /** Whether the screen may be locked. Resolves to false only when the user can certainly work. */
  mayBeLocked(): Promise<boolean>
}

const UNKNOWN: DisplayLocks = { watch: async () => () => {}, mayBeLocked: async () => true }

const LOOK_AGAIN_MS = 5_000

/** Reports when the computer sleeps and when its screen is locked, and prevents both during a dictation. */
export class SystemPower implements Power {
  readonly #listeners = new Map<PowerEvent, Listeners>()
  readonly #blockers = new Map<number, Blocker>()
  readonly #name: string
  readonly #display: DisplayLocks
  /** Sources that report a screen lock. Several may report the same lock, and its end one by one. */
  readonly #locks = new Set<string>()
  #watches: Promise<Unsubscribe>[] | null = null
  #lastBlocker = 0

  constructor(name: string, display = UNKNOWN) {
    this.#name = name
    this.#display = display
  }

  on(event: PowerEvent, listener: () => void): Unsubscribe {
    this.#watches ??= this.#watch()
    const listeners = this.#listeners.get(event) ?? new Listeners()
    this.#listeners.set(event, listeners)
    return listeners.add(listener)
  }

  isScreenLocked(): boolean {
    return this.#locks.size > 0
  }

  /** Calls the listeners of an event. Tests use this, too, since some machines have no login manager. */
  raise(event: PowerEvent): void {
    this.#listeners.get(event)?.emit()
  }

  startBlocker(): number {
    this.#lastBlocker += 1
    // `systemd-inhibit` blocks sleep as long as the program that it starts is running. `cat` exits when its
    // input ends, and so at the latest with this process.
    const blocker = spawn(
      'systemd-inhibit',
      ['--what=idle:sleep', `--who=${this.#name}`, `--why=${REASON}`, '--mode=block', 'cat'],
      { stdio: ['pipe', 'ignore', 'ignore'] },
    )
    // Errors are ignored: a system without `systemd-inhibit` has no managed sleep to block.
    blocker.on('error', () => {})
    blocker.stdin.on('error', () => {})
    blocker.unref()
    this.#blockers.set(this.#lastBlocker, {
      program: blocker,
      letScreenGo: keepScreenOpen(this.#name, REASON),
    })
    return this.#lastBlocker
  }

  isBlockerStarted(id: number): boolean {
    return this.#blockers.has(id)
  }

  stopBlocker(id: number): void {
    const blocker = this.#blockers.get(id)
    blocker?.program.stdin?.end()
    blocker?.letScreenGo()
    this.#blockers.delete(id)
  }

  holdSession(reason: string): Unsubscribe {
    return holdSession(this.#name, reason)
  }

  /**
   * Stops preventing sleep and screen locks, and stops watching for them. Doesn't wait for the login manager:
   * if that doesn't answer, Nuvra must still be able to quit.
   */
  close(): void {
    for (const id of [...this.#blockers.keys()]) this.stopBlocker(id)
    for (const watch of this.#watches ?? [])
      watch.then(
        stop => stop(),
        () => {},
      )
  }

  #watch(): Promise<Unsubscribe>[] {
    const watches = [
      watchLogin({
        tell: event => this.raise(event),
        follow: ({ isLocked, isAway }) => {
          this.#followToItsEnd('login manager', isLocked)
          this.#follow('other session', isAway)
        },
      }),
      watchScreenSavers((saver, isActive) => this.#followToItsEnd(saver, isActive)),
      this.#display.watch((locker, isLocked) => this.#followToItsEnd(locker, isLocked)),
    ]
    // Errors are ignored: if a source is missing, the others still report screen locks.
    for (const watch of watches) watch.catch(() => {})
    return watches
  }

  /**
   * Follows a screen lock, and checks every few seconds whether the user can work again. Some sources never
   * report the end of a lock, for example when the locker has crashed, and hotkeys would stay disabled.
   */
  async #followToItsEnd(lock: string, isLocked: boolean | undefined): Promise<void> {
    const isNew = isLocked && !this.#locks.has(lock)
    this.#follow(lock, isLocked)
    while (isNew && this.#locks.has(lock)) {
      await delay(LOOK_AGAIN_MS, undefined, { ref: false })
      if (!(await this.#display.mayBeLocked().catch(() => true))) this.#follow(lock, false)
    }
  }

  #follow(lock: string, isLocked: boolean | undefined): void {
    const wasLocked = this.isScreenLocked()
    if (isLocked) this.#locks.add(lock)
    else if (isLocked === false) this.#locks.delete(lock)
    if (this.isScreenLocked() !== wasLocked) this.raise(wasLocked ? 'unlock-screen' : 'lock-screen')
  }
}
