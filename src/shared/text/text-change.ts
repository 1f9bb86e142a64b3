// The difference between two versions of a text. While the user types, nearly all of a long text stays the
// same, so only the difference is sent. Importing this file doesn't load the validation library.

export interface TextChange {
  start: number
  /** Number of characters to remove at `start`. `inserted` takes their place. */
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

/** Returns the change, or `undefined` when sending the whole text is as good: it is short or mostly new. */
export function changeOfLongText(before: string, after: string): TextChange | undefined {
  if (after.length < LONG_TEXT_CHARS) return undefined
  const change = changeOfText(before, after)
  return change.inserted.length < after.length / 2 ? change : undefined
}

export function changeText(before: string, { start, removed, inserted }: TextChange): string {
  return before.slice(0, start) + inserted + before.slice(start + removed)
}

/**
 * Whether a place lies between the two halves of a character. A change must not contain half a character:
 * encoding it as UTF-8 would destroy it.
 */
function isInsidePair(text: string, place: number): boolean {
  return (
    isBetween(text.charCodeAt(place - 1), 0xd800, 0xdbff) && isBetween(text.charCodeAt(place), 0xdc00, 0xdfff)
  )
}

const isBetween = (code: number, first: number, last: number) => code >= first && code <= last
