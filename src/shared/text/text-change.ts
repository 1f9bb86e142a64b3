// How a long text comes out of an earlier one. While somebody writes, nearly all of it is the same.
// For pages too: free of the validator.

export interface TextChange {
  start: number
  /** How many characters go there, and what comes in their place. */
  removed: number
  inserted: string
}

export function changeOfText(before: string, after: string): TextChange {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before.charCodeAt(start) === after.charCodeAt(start)) start++
  if (isInsidePair(before, start) || isInsidePair(after, start)) start--
  let end = 0
  while (
    end < shorter - start &&
    before.charCodeAt(before.length - 1 - end) === after.charCodeAt(after.length - 1 - end)
  )
    end++
  if (isInsidePair(before, before.length - end) || isInsidePair(after, after.length - end)) end--
  return { start, removed: before.length - start - end, inserted: after.slice(start, after.length - end) }
}

const LONG_TEXT_CHARS = 2000

/** Nothing where the whole text may as well travel: for a short one, and for one of which most is new. */
export function changeOfLongText(before: string, after: string): TextChange | undefined {
  if (after.length < LONG_TEXT_CHARS) return undefined
  const change = changeOfText(before, after)
  return change.inserted.length < after.length / 2 ? change : undefined
}

export function changeText(before: string, { start, removed, inserted }: TextChange): string {
  return before.slice(0, start) + inserted + before.slice(start + removed)
}

/** Half a character doesn't survive every journey. */
function isInsidePair(text: string, place: number): boolean {
  return (
    isBetween(text.charCodeAt(place - 1), 0xd800, 0xdbff) && isBetween(text.charCodeAt(place), 0xdc00, 0xdfff)
  )
}

const isBetween = (code: number, first: number, last: number) => code >= first && code <= last
