import { diffArrays } from 'diff'

/** Words that have gone from a place, and those that came there. */
export type TextChange = {
  gone: string[]
  came: string[]
  /** Undefined at the ends of the text. */
  before?: string
  after?: string
}

/** Nobody changes as much and leaves the text the same; to find it out would take seconds. */
const MOST_CHANGES = 5_000

/** Null when there are too many. */
export function changesBetween(old: string[], now: string[]): TextChange[] | null {
  // From behind: of what was said twice, the second time is what was meant.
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
