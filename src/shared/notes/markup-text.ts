/** Whether a stored text is markup: it begins with a block, which may be a picture or the card of a file. */
export function looksLikeBlockHtml(text: string): boolean {
  return /^\s*<(?:p|h[1-6]|ul|ol|blockquote|pre|hr|code|table|img|div)(?=[\s/>])/i.test(text)
}

const BLOCK_TAG = /<\/?(?:p|h[1-6]|ul|ol|li|blockquote|pre|hr|table)(?=[\s/>])/i

/** The inside of a text that is one paragraph; any other text as it is. */
export function unwrapSingleParagraph(markup: string): string {
  const inside = markup.match(/^\s*<p(?:\s[^>]*)?>(.*)<\/p>\s*$/is)?.[1]
  return inside === undefined || BLOCK_TAG.test(inside) ? markup : inside
}
