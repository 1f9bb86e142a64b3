// The account stores its terms as a plain list, which each computer replaces as a whole. A computer that has
// read the list before another one changed it undoes that change without knowing. So each computer watches
// its own changes for a while, and repeats those that were undone.
import { type Terms, termsByKey } from './term-merge'

/**
 * An addition that is still in the account after this time is no longer watched: another computer that had
 * read an older list has most likely sent it by then.
 */
export const SETTLED_MS = 10_000

/**
 * An addition that is missing from the account is repeated within this time. Later it counts as deleted at
 * another computer.
 */
const ADDITION_WATCHED_MS = 60_000

/**
 * A deletion is repeated when the term reappears within this time. It is longer than ADDITION_WATCHED_MS,
 * because another computer may repeat an addition for that long. A misspelt term, for example, is often
 * deleted soon after it was added.
 */
const DELETION_WATCHED_MS = 90_000

interface OwnChange {
  /** The term in the account before the change, `undefined` when there was none. */
  before: string | undefined
  after: string | undefined
  madeAt: number
}

/** The changes that this computer has lately made to the terms in the account, by the keys of the terms. */
export class OwnChanges {
  readonly #changes = new Map<string, OwnChange>()

  get areWatched(): boolean {
    return this.#changes.size > 0
  }

  forget(): void {
    this.#changes.clear()
  }

  /** Remembers changes before they are sent: they may reach the account even if the request fails. */
  remember(remote: string[], wanted: string[]): void {
    const [before, after] = [termsByKey(remote), termsByKey(wanted)]
    for (const key of new Set([...before.keys(), ...after.keys()])) {
      const change = { before: before.get(key), after: after.get(key), madeAt: Date.now() }
      const known = this.#changes.get(key)
      const isMadeAgain = known?.before === change.before && known?.after === change.after
      if (change.before !== change.after && !isMadeAgain) this.#changes.set(key, change)
    }
  }

  /**
   * Returns the terms that both sides had in common last, adjusted so that a merge repeats the changes that
   * another computer has undone.
   */
  mergeBaseFor(remote: string[], lastAgreed: string[]): string[] {
    const base = termsByKey(lastAgreed)
    const inAccount = termsByKey(remote)
    for (const [key, { before, after, madeAt }] of this.#changes) {
      const isUndone = inAccount.get(key) === before
      const isWatched = Math.abs(Date.now() - madeAt) < watchedMs(after, isUndone)
      if (!isWatched) this.#changes.delete(key)
      if (!isUndone) setTerm(base, key, after)
      else if (isWatched) setTerm(base, key, before)
    }
    return [...base.values()]
  }
}

function watchedMs(after: string | undefined, isUndone: boolean): number {
  if (after === undefined) return DELETION_WATCHED_MS
  return isUndone ? ADDITION_WATCHED_MS : SETTLED_MS
}

function setTerm(terms: Terms, key: string, term: string | undefined): void {
  if (term === undefined) terms.delete(key)
  else terms.set(key, term)
}
