import { Mutex } from 'async-mutex'

/** Actions on one thing run in the order they were asked for; those on different things don't wait for each other. */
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
