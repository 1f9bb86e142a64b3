import { spawnSync } from 'node:child_process'
import { closeSync, futimesSync, mkdirSync, openSync, unwatchFile, watch, watchFile } from 'node:fs'
import path from 'node:path'
import type { Unsubscribe } from '../contract'
import { Listeners } from '../listeners'

const TAKEN = 75
const LOOKED_AT_EVERY_MS = 500

/**
 * Ensures that only one process uses a folder for user data. It locks a file there that other users can't
 * open. The lock ends with the process, even if that is killed.
 */
export class SingleInstance {
  readonly #knocked = new Listeners()
  #lock: number | null = null
  #stopListening = () => {}

  /** Returns false when another process uses the folder. That process is notified. */
  request(userData: string): boolean {
    if (this.#lock !== null) return true
    const file = path.join(userData, 'instance.lock')
    const lock = openLock(file)
    // Let the application start if the folder can't be used: the code that needs it will report the reason.
    if (lock === null) return true
    if (isTaken(lock)) {
      const now = new Date()
      futimesSync(lock, now, now)
      closeSync(lock)
      return false
    }
    this.#lock = lock
    this.#stopListening = listen(file, () => this.#knocked.emit())
    return true
  }

  onSecondInstance(listener: () => void): Unsubscribe {
    return this.#knocked.add(listener)
  }

  release(): void {
    this.#stopListening()
    if (this.#lock !== null) closeSync(this.#lock)
    this.#lock = null
  }
}

/** Calls `heard` when another process has touched the lock file. Returns a function that stops watching. */
function listen(file: string, heard: () => void): () => void {
  try {
    const watcher = watch(file, { persistent: false }, heard).on('error', () => {})
    return () => watcher.close()
  } catch {
    // Other programs can use up the system's file watchers. Then the file is checked regularly: a further
    // start may be the only way for the user to get back to the window.
    watchFile(file, { persistent: false, interval: LOOKED_AT_EVERY_MS }, heard)
    return () => unwatchFile(file, heard)
  }
}

function openLock(file: string): number | null {
  try {
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 })
    return openSync(file, 'a', 0o600)
  } catch {
    return null
  }
}

/**
 * Locks the file. Returns true when another process has already locked it, and false also on disks that don't
 * support locks.
 */
function isTaken(lock: number): boolean {
  // The lock belongs to the open file, so it stays when `flock` has exited.
  const { status } = spawnSync('flock', ['--nonblock', '--conflict-exit-code', `${TAKEN}`, '3'], {
    stdio: ['ignore', 'ignore', 'ignore', lock],
  })
  return status === TAKEN
}
