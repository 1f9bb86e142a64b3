import { spawnSync } from 'node:child_process'
import { closeSync, futimesSync, mkdirSync, openSync, unwatchFile, watch, watchFile } from 'node:fs'
import path from 'node:path'
import type { Unsubscribe } from '../contract'
import { Listeners } from '../listeners'

const TAKEN = 75
const LOOKED_AT_EVERY_MS = 500

/**
 * Only one process runs with a user-data folder. The lock is on a file in it that other users can't open, and goes with
 * its process however that ends.
 */
export class SingleInstance {
  readonly #knocked = new Listeners()
  #lock: number | null = null
  #stopListening = () => {}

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
    this.#stopListening = listen(file, () => this.#knocked.emit())
    return true
  }

  onKnock(listener: () => void): Unsubscribe {
    return this.#knocked.add(listener)
  }

  release(): void {
    this.#stopListening()
    if (this.#lock !== null) closeSync(this.#lock)
    this.#lock = null
  }
}

/** Gives the function that ends it. */
function listen(file: string, heard: () => void): () => void {
  try {
    const watcher = watch(file, { persistent: false }, heard).on('error', () => {})
    return () => watcher.close()
  } catch {
    // Other programs use up all that the system can watch. The next start may be the only way back to the window.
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

/** Takes it unless another process has it. Some disks know no locks. */
function isTaken(lock: number): boolean {
  // The lock belongs to the open file, and stays when the program that asked for it has ended.
  const { status } = spawnSync('flock', ['--nonblock', '--conflict-exit-code', `${TAKEN}`, '3'], {
    stdio: ['ignore', 'ignore', 'ignore', lock],
  })
  return status === TAKEN
}
