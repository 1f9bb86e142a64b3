// The account keeps a plain list, which each computer replaces as a whole. One that has read it before another's change
// undoes that without knowing of it.
import { type Terms, termsByKey } from './term-merge'

/** What was on its way has arrived by then: an addition that a look still shows is agreed. */
export const SETTLED_MS = 10_000

/** Where no look was possible, whoever undoes it later means it. */
const ADDITION_WATCHED_MS = 60_000

/** Longer than anybody makes the addition again: a new term with a slip is soon deleted, perhaps at the other computer. */
const DELETION_WATCHED_MS = 90_000

interface OwnChange {
  /** The term in the account; undefined where there is none. */
  before: string | undefined
  after: string | undefined
  madeAt: number
}

/** What this computer has changed in the account lately, by the key of the term. */
export class OwnChanges {
  readonly #changes = new Map<string, OwnChange>()

  get areWatched(): boolean {
    return this.#changes.size > 0
  }

  forget(): void {
    this.#changes.clear()
  }

  /** To be called before the account is told: what fails may have arrived. */
  remember(remote: string[], wanted: string[]): void {
    const [before, after] = [termsByKey(remote), termsByKey(wanted)]
    for (const key of new Set([...before.keys(), ...after.keys()])) {
      const change = { before: before.get(key), after: after.get(key), madeAt: Date.now() }
      const known = this.#changes.get(key)
      const isMadeAgain = known?.before === change.before && known?.after === change.after
      if (change.before !== change.after && !isMadeAgain) this.#changes.set(key, change)
    }
  }

  /** What both had in common last, in such a way that a merge makes the changes again that were undone. */
  baseFor(remote: string[], lastAgreed: string[]): string[] {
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
