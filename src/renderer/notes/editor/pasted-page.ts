import { arrangeNoteBlocks } from '../../note-text/note-blocks'
import { keepRaisedDigits } from '../../note-text/raised-digits'

const FOREIGN_TO_NOTES = /<(?:img|pre|su[bp])\b|application\/x-tex/i

/** Turns HTML that was copied from a web page into what a note can hold. */
export function readPastedPage(html: string): string {
  // HTML from a note is fine as it is. Its first element tells the editor which blocks it was cut out of.
  if (!FOREIGN_TO_NOTES.test(html) || html.includes('data-pm-slice')) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const formula of body.querySelectorAll('.katex')) keepAsWritten(formula)
  for (const block of body.querySelectorAll('pre')) keepCodeAlone(block)
  keepRaisedDigits(body)
  // Moves pictures out of paragraphs: the editor would leave an empty line in place of each.
  arrangeNoteBlocks(body)
  return body.innerHTML
}

/**
 * Replaces a formula by its source. Chat sites write a formula twice, once to be seen and once for screen
 * readers; the latter contains the source.
 */
function keepAsWritten(formula: Element): void {
  const written = formula.querySelector('annotation')?.textContent.trim()
  const hasOwnLine = formula.closest('.katex-display') !== null
  if (written) formula.replaceWith(hasOwnLine ? `\\[ ${written} \\]` : `\\(${written}\\)`)
}

/** Removes the bar with buttons that chat sites put into a code block. */
function keepCodeAlone(block: Element): void {
  const [code, ...others] = block.querySelectorAll('code')
  if (!code || others.length > 0 || !block.querySelector('div')) return
  code.textContent = code.textContent.replace(/\n$/, '')
  block.replaceChildren(code)
}
