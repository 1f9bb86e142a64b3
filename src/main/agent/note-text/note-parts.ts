// A model can't take in a book at once, and what it hasn't read it must not write anew.

/** In characters of HTML. With its plain text, and in most languages, some 10,000 tokens. */
export const LONGEST_PART = 20_000
/** What can't be divided may be longer: a list of all there is to do, say. */
const LONGEST_BLOCK = 60_000

const VOID_ELEMENT = /^(?:br|hr|img|input)$/i

/** The parts in which a note is read and rewritten; nearly all notes have one. Together they are the note. */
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

/** Whether a part is one block that nobody can take in: the agent gets its beginning. */
export function isEndless(part: string): boolean {
  return part.length > LONGEST_BLOCK
}

/** The numbers of parts begin with one. */
export function findPart(parts: string[], part: number): string {
  const found = parts[part - 1]
  if (found === undefined)
    throw new Error(`The note has no part ${part}: its parts are 1 to ${parts.length}.`)
  return found
}
