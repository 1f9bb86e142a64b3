import { arrangeNoteBlocks } from '../../note-text/note-blocks'
import { keepRaisedDigits } from '../../note-text/raised-digits'

const FOREIGN_TO_NOTES = /<(?:img|pre|su[bp])\b|application\/x-tex/i

/** What was copied out of a web page, as notes have it. */
export function readPastedPage(html: string): string {
  // Its own texts are in order, and their beginning tells what they were cut out of.
  if (!FOREIGN_TO_NOTES.test(html) || html.includes('data-pm-slice')) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const formula of body.querySelectorAll('.katex')) keepAsWritten(formula)
  for (const block of body.querySelectorAll('pre')) keepCodeAlone(block)
  keepRaisedDigits(body)
  // The editor would leave an empty line where a picture stood in a text.
  arrangeNoteBlocks(body)
  return body.innerHTML
}

/** Chats show a formula twice, as it looks and for screen readers. What its author wrote stands in it, too. */
function keepAsWritten(formula: Element): void {
  const written = formula.querySelector('annotation')?.textContent.trim()
  const hasOwnLine = formula.closest('.katex-display') !== null
  if (written) formula.replaceWith(hasOwnLine ? `\\[ ${written} \\]` : `\\(${written}\\)`)
}

/** Chats put a bar with buttons into the box of their code. */
function keepCodeAlone(block: Element): void {
  const [code, ...others] = block.querySelectorAll('code')
  if (!code || others.length > 0 || !block.querySelector('div')) return
  code.textContent = code.textContent.replace(/\n$/, '')
  block.replaceChildren(code)
}
