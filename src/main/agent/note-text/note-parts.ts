// Divides long notes into parts: a model can't read a whole book at once, and must not rewrite text that it
// hasn't read.

/**
 * Characters of HTML in one part. Together with its plain text, that is about 10,000 tokens in most
 * languages.
 */
export const LONGEST_PART = 20_000
/**
 * A single block, such as a long to-do list, can't be divided and may be longer than a part, up to this
 * length.
 */
const LONGEST_BLOCK = 60_000

const VOID_ELEMENT = /^(?:br|hr|img|input)$/i

/**
 * Divides a note into the parts that the agent reads and rewrites one at a time. Nearly all notes have only
 * one. Joined, the parts are the whole note.
 */
export function partsOfNote(html: string): string[] {
  if (html.length <= LONGEST_PART) return [html]
  const parts: string[] = []
  let partStart = 0
  let blockStart = 0
  let depth = 0
  for (const { 0: tag, 1: slash, 2: name, index } of html.matchAll(/<(\/?)([a-z]\w*)[^>]*>/gi)) {
    if (!VOID_ELEMENT.test(name!)) depth += slash ? -1 : 1
    if (depth > 0) continue
    const blockEnd = index + tag.length
    if (blockEnd - partStart > LONGEST_PART && blockStart > partStart) {
      parts.push(html.slice(partStart, blockStart))
      partStart = blockStart
    }
    blockStart = blockEnd
  }
  return [...parts, html.slice(partStart)]
}

/**
 * Whether a part is a single block that is too long for the model. The agent then gets only its beginning.
 */
export function isEndless(part: string): boolean {
  return part.length > LONGEST_BLOCK
}

/** Returns the part of a note with this number. The first part is number 1. */
export function findPart(parts: string[], part: number): string {
  const found = parts[part - 1]
  if (found === undefined)
    throw new Error(`The note has no part ${part}: its parts are 1 to ${parts.length}.`)
  return found
}
