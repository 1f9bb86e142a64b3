import { spawnSync } from 'node:child_process'
import { closeSync, type FSWatcher, futimesSync, mkdirSync, openSync, watch } from 'node:fs'
import path from 'node:path'
import type { Unsubscribe } from '../contract'
import { Listeners } from '../listeners'

const TAKEN = 75

/**
 * Only one process runs with a user-data folder. The lock is on a file in it that other users can't open, and goes with
 * its process however that ends.
 */
export class SingleInstance {
  readonly #knocked = new Listeners()
  #lock: number | null = null
  #watcher: FSWatcher | null = null

  /** False when another process has the folder; that one is told. */
  request(userData: string): boolean {
    if (this.#lock !== null) return true
    const file = path.join(userData, 'instance.lock')
    const lock = openLock(file)
    // Whoever needs the folder will say what is wrong with it.
    if (lock === null) return true
    if (isTaken(lock)) {
      const now = new Date()
      futimesSync(lock, now, now)
      closeSync(lock)
      return false
    }
    this.#lock = lock
    this.#watcher = this.#listen(file)
    return true
  }

  onKnock(listener: () => void): Unsubscribe {
    return this.#knocked.add(listener)
  }

  release(): void {
    this.#watcher?.close()
    this.#watcher = null
    if (this.#lock !== null) closeSync(this.#lock)
    this.#lock = null
  }

  /** Null where the system watches no more files: then nobody hears of another start. */
  #listen(file: string): FSWatcher | null {
    try {
      return watch(file, { persistent: false }, () => this.#knocked.emit()).on('error', () => {})
    } catch {
      return null
    }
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

/** Takes it unless another process has it. Some disks know no locks. */
function isTaken(lock: number): boolean {
  // The lock belongs to the open file, and stays when the program that asked for it has ended.
  const { status } = spawnSync('flock', ['--nonblock', '--conflict-exit-code', `${TAKEN}`, '3'], {
    stdio: ['ignore', 'ignore', 'ignore', lock],
  })
  return status === TAKEN
}
