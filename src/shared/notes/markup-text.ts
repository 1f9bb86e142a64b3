/** Whether a stored text is HTML: it begins with a block element, a picture or an attachment card. */
export function looksLikeBlockHtml(text: string): boolean {
  return /^\s*<(?:p|h[1-6]|ul|ol|blockquote|pre|hr|code|table|img|div)(?=[\s/>])/i.test(text)
}

const BLOCK_TAG = /<\/?(?:p|h[1-6]|ul|ol|li|blockquote|pre|hr|table)(?=[\s/>])/i

/** Returns the content of a text that consists of a single paragraph, and any other text unchanged. */
export function unwrapSingleParagraph(markup: string): string {
  const inside = markup.match(/^\s*<p(?:\s[^>]*)?>(.*)<\/p>\s*$/is)?.[1]
  return inside === undefined || BLOCK_TAG.test(inside) ? markup : inside
}
