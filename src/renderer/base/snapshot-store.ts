import type { AppSnapshot } from '#shared/snapshot/records'

/** Holds the latest snapshot of the application's state that a window has received. */
export class SnapshotStore {
  #newest: AppSnapshot | null = null
  readonly #listeners = new Set<() => void>()

  /** The latest snapshot of the application's state, or `null` until the first one has arrived. */
  read = (): AppSnapshot | null => this.#newest

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  show(snapshot: AppSnapshot): void {
    this.#newest = snapshot
    for (const listener of this.#listeners) listener()
  }
}
