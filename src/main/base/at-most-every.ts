/** Returns a function that returns true at most once within the given time. */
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
 * Minimum time between two updates of a text that is being streamed to a page. Each update sends the whole
 * text so far, which would overload the page if it came with every word of a long text. The final result has
 * the complete text.
 */
export const STREAMED_TEXT_UPDATE_MS = 30
