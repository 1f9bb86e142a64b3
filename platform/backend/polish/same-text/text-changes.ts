import { diffArrays } from 'diff'

/** The words that are missing at one place of the new text (`gone`), and the new words there (`came`). */
export type TextChange = {
  gone: string[]
  came: string[]
  /** The unchanged words beside this place; `undefined` at the beginning or end of the text. */
  before?: string
  after?: string
}

/** Texts with more differences can't say the same, and comparing them would take seconds. */
const MOST_CHANGES = 5_000

/** The differences between two texts, given as words. `null` when there are more than `MOST_CHANGES`. */
export function changesBetween(old: string[], now: string[]): TextChange[] | null {
  // Compare from the end: if something was said twice, the second time counts.
  const parts = diffArrays(old.toReversed(), now.toReversed(), { maxEditLength: MOST_CHANGES })
  if (!parts) return null
  const changes: TextChange[] = []
  let change: TextChange | undefined
  let before: string | undefined
  for (const { added, removed, value } of parts.toReversed()) {
    const words = value.toReversed()
    if (added || removed) {
      if (!change) {
        change = { gone: [], came: [], before }
        changes.push(change)
      }
      change[added ? 'came' : 'gone'].push(...words)
    } else {
      if (change) change.after = words[0]
      change = undefined
      before = words.at(-1)
    }
  }
  return changes
}
