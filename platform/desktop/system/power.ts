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

/** What the display knows of locks. */
export interface DisplayLocks {
  /** Tells of lockers that tell neither the login manager nor the session, and gives the function that ends the watch. */
  watch(follow: (locker: string, isLocked: boolean) => void): Promise<Unsubscribe>
  /** False when the user can surely work. */
  mayBeLocked(): Promise<boolean>
}

const UNKNOWN: DisplayLocks = { watch: async () => () => {}, mayBeLocked: async () => true }

const LOOK_AGAIN_MS = 5_000

/** What happens to the machine and its session, as the system and whoever locks the screen tell it. */
export class SystemPower implements Power {
  readonly #listeners = new Map<PowerEvent, Listeners>()
  readonly #blockers = new Map<number, Blocker>()
  readonly #name: string
  readonly #display: DisplayLocks
  /** Several may tell of the same lock, and of its end one after the other. */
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

  /** Tells the listeners; also for tests, on machines without a login manager. */
  raise(event: PowerEvent): void {
    this.#listeners.get(event)?.emit()
  }

  startBlocker(): number {
    this.#lastBlocker += 1
    // The block lasts as long as the program that it is for; "cat" ends with its input, and so with us.
    const blocker = spawn(
      'systemd-inhibit',
      ['--what=idle:sleep', `--who=${this.#name}`, `--why=${REASON}`, '--mode=block', 'cat'],
      { stdio: ['pipe', 'ignore', 'ignore'] },
    )
    // Where nobody manages the machine's sleep there is nothing to hold back.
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

  /** Waits for nobody: a login manager that doesn't answer must not hold up a quit. */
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
    // Where one of them is missing, the others tell.
    for (const watch of watches) watch.catch(() => {})
    return watches
  }

  /** Not everybody who tells of a lock tells its end, such as after a crash of the locker: the keys would stay dead. */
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
