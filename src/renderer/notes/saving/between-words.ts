const LONGEST_TYPING_MS = 500
/** A word that nobody ends keeps the text before it from being stored. */
const LONGEST_WORD_MS = 10_000

/**
 * For work that may wait until nobody types. Half a word of an input method is not to be stored: what was changed elsewhere
 * comes in only behind the word, and would be written over.
 */
export function waitForWords(page: EventTarget): (run: () => void) => void {
  let word = Promise.resolve()
  page.addEventListener('compositionstart', () => {
    word = new Promise(end => {
      // The text that waits for it comes in first.
      page.addEventListener('compositionend', () => setTimeout(end), { once: true })
      setTimeout(end, LONGEST_WORD_MS)
    })
  })
  return run => void word.then(() => requestIdleCallback(run, { timeout: LONGEST_TYPING_MS }))
}
