import { decodeCharacterReferences } from '../text/html'

/** Whether a stored text is markup: it begins with a block. */
export function looksLikeBlockHtml(text: string): boolean {
  return /^\s*<(?:p|h[1-6]|ul|ol|blockquote|pre|hr|code|table)(?=[\s/>])/i.test(text)
}

/** The text of a structured result. What is no markup comes back as it is. */
export function markupToPlainText(markup: string): string {
  if (!looksLikeBlockHtml(markup)) return markup
  const text = markup
    .replace(/<\/t[dh]>/gi, ' ')
    .replace(/<\/(?:p|div|h[1-6]|li|blockquote|pre|tr)>|<br\s*\/?>/gi, '\n')
    .replace(/<[^>]*>/g, '')
  return decodeCharacterReferences(text)
    .replace(/[ \t]*\n[ \t]*/g, '\n')
    .replace(/ {2,}/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

const BLOCK_TAG = /<\/?(?:p|h[1-6]|ul|ol|li|blockquote|pre|hr|table)(?=[\s/>])/i

/** The inside of a text that is one paragraph; any other text as it is. */
export function unwrapSingleParagraph(markup: string): string {
  const inside = markup.match(/^\s*<p(?:\s[^>]*)?>(.*)<\/p>\s*$/is)?.[1]
  return inside === undefined || BLOCK_TAG.test(inside) ? markup : inside
}
