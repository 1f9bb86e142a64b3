/** Answers whether it is time again. The first time it is. */
export function atMostEvery(milliseconds: number): () => boolean {
  let last = Number.NEGATIVE_INFINITY
  return () => {
    const now = performance.now()
    if (now - last < milliseconds) return false
    last = now
    return true
  }
}

/**
 * A text that is being written is shown whole each time. For each word of a long one that would be more than a page can
 * take in; the end of the text comes with its result.
 */
export const GROWING_TEXT_MS = 30
