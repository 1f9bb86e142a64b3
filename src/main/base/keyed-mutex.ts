import { Mutex } from 'async-mutex'

/**
 * Runs actions with the same key one after another, in the order of the calls. Actions with different keys
 * don't wait for each other.
 */
export class KeyedMutex {
  readonly #locks = new Map<string, Mutex>()

  async runExclusive<Result>(key: string, action: () => Promise<Result>): Promise<Result> {
    const lock = this.#locks.get(key) ?? new Mutex()
    this.#locks.set(key, lock)
    try {
      return await lock.runExclusive(action)
    } finally {
      if (!lock.isLocked()) this.#locks.delete(key)
    }
  }
}
