const FRONT_MATTER = /^\ufeff?---[ \t]*\r?\n([\s\S]*?\n)(?:---|\.\.\.)[ \t]*(?:\r?\n|$)/

/** Matches a line of front matter: a key with a value, the continuation of a value, a comment, or nothing. */
const FRONT_MATTER_LINE = /^(?:[^\s#:-][^:]*:(?:\s.*)?|[ \t]+\S.*|- .*|#.*|\s*)$/

/**
 * Removes the front matter from a Markdown document: the fields that programs keep above its text. Two
 * horizontal rules with other text between them stay, and so does front matter without any text below it.
 */
export function withoutFrontMatter(markdown: string): string {
  const [whole = '', fields = ''] = markdown.match(FRONT_MATTER) ?? []
  const text = markdown.slice(whole.length)
  const isFields = /\S/.test(fields) && fields.split(/\r?\n/).every(line => FRONT_MATTER_LINE.test(line))
  return isFields && text.trim() ? text : markdown
}
