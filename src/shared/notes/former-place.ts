// Finds the place in a rewritten text where an element of the old text belongs.

export interface NoteElement {
  textContent: string | null
  outerHTML: string
  previousElementSibling: NoteElement | null
  nextElementSibling: NoteElement | null
  getAttribute(name: string): string | null
  insertAdjacentHTML(side: Side, html: string): void
}

type Side = 'beforebegin' | 'afterend'

const FARTHEST_NEIGHBOUR = 3

/**
 * Finds the place in the new text, whose elements are `lines`, for an element of the old text: next to its
 * nearest old neighbour that still exists. If several lines are equal, the first one is used. `null` when no
 * near neighbour is left.
 */
export function findFormerPlace(
  element: NoteElement,
  lines: NoteElement[],
): { line: NoteElement; side: Side } | null {
  let { previousElementSibling: above, nextElementSibling: below } = element
  for (let distance = 1; distance <= FARTHEST_NEIGHBOUR; distance++) {
    const lineAbove = above && findLine(above, lines)
    if (lineAbove) return { line: lineAbove, side: 'afterend' }
    const lineBelow = below && findLine(below, lines)
    if (lineBelow) return { line: lineBelow, side: 'beforebegin' }
    above = above?.previousElementSibling ?? null
    below = below?.nextElementSibling ?? null
  }
  return null
}

export const identityOf = (element: NoteElement) =>
  element.getAttribute('data-att-id') ?? element.getAttribute('src')

/** Lines less alike than this don't count as the same line: unrelated lines are rarely more alike. */
const LEAST_LIKENESS = 0.35

/** Finds a line of the old text, or one with similar words, among the lines of the new text. */
function findLine(old: NoteElement, lines: NoteElement[]): NoteElement | undefined {
  const identity = identityOf(old)
  if (identity) return lines.find(line => identityOf(line) === identity)
  const text = old.textContent?.trim()
  if (!text) return undefined
  const same = lines.find(line => line.textContent?.trim() === text)
  if (same) return same
  const words = wordsOf(old)
  const [closest] = lines
    .map(line => ({ line, likeness: likeness(words, wordsOf(line)) }))
    .sort((one, other) => other.likeness - one.likeness)
  return closest && closest.likeness >= LEAST_LIKENESS ? closest.line : undefined
}

/** How many words two lines share, from 0 to 1. Not small for a line that has become part of a longer one. */
function likeness(words: Set<string>, others: Set<string>): number {
  const shared = [...words].filter(word => others.has(word)).length
  return shared && shared / Math.sqrt(words.size * others.size)
}

const wordsOf = ({ textContent }: NoteElement) =>
  new Set(textContent?.toLowerCase().match(/\p{Script=Han}|[\p{L}\p{N}]+/gu))
