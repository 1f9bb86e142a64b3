const LONGEST_TYPING_MS = 500
/** Saving waits this long at most for a word that is being composed in an input method. */
const LONGEST_WORD_MS = 10_000

/**
 * Returns a function that runs work such as saving when the page is idle, as between two keys, or after
 * LONGEST_TYPING_MS. The work also waits while a word is composed in an input method: a change from elsewhere
 * enters the text only after the word, and saving before that would overwrite it.
 */
export function whenNotTyping(page: EventTarget): (run: () => void) => void {
  let word = Promise.resolve()
  page.addEventListener('compositionstart', () => {
    word = new Promise(end => {
      // The timeout lets other listeners run first: they put changes from elsewhere into the text.
      page.addEventListener('compositionend', () => setTimeout(end), { once: true })
      setTimeout(end, LONGEST_WORD_MS)
    })
  })
  return run => void word.then(() => requestIdleCallback(run, { timeout: LONGEST_TYPING_MS }))
}
