const FRONT_MATTER = /^\ufeff?---[ \t]*\r?\n([\s\S]*?\n)(?:---|\.\.\.)[ \t]*(?:\r?\n|$)/

/** A name with a value, what belongs to the one above, a remark, or nothing. */
const FRONT_MATTER_LINE = /^(?:[^\s#:-][^:]*:(?:\s.*)?|[ \t]+\S.*|- .*|#.*|\s*)$/

/**
 * A Markdown document without the fields that programs keep above its text. Two rules with other lines between them
 * are text, and so is all that a document has.
 */
export function withoutFrontMatter(markdown: string): string {
  const [whole = '', fields = ''] = markdown.match(FRONT_MATTER) ?? []
  const text = markdown.slice(whole.length)
  const isFields = /\S/.test(fields) && fields.split(/\r?\n/).every(line => FRONT_MATTER_LINE.test(line))
  return isFields && text.trim() ? text : markdown
}
