import { hasLinesOfCode } from '../../note-text/code-lines'

/** Match lines that are Markdown. The marker of a list or quote needs text behind it: a lone "-" is none. */
const LINE_PATTERNS = [
  /^\s*[-*+] +\S/, // list or task
  /^\s*\d{1,9}[.)] +\S/, // numbered list
  /^ {0,3}> *\S/, // quote
  /^ {0,3}(```|~~~)/, // fence
  /^ {0,3}\|?( *:?-{3,}:? *\|)+( *:?-{3,}:? *)?$/, // divider of a table
  /^ {0,3}([-*_])( *\1){2,} *$/, // rule
]

const PATTERNS = [
  /^#{1,6} +\S.*$(?!\r?\n[a-z$@({])/m, // heading; above a line that looks like a command, it is a comment
  /(?<![\w*])(\*{1,3})[^\s*](?:[^*\n]*[^\s*])?\1(?![\w*])/, // italic and bold
  /(?<![\w_])__(?![a-z\d_]+__|[A-Z\d_]+__)[^\s_](?:[^_\n]*[^\s_])?__(?!\w)/, // bold, but not a name such as __init__
  /~~[^\s~][^~\n]*~~/, // struck through
  /`[^`\n]+`/, // code
  /\[[^[\]\n]+\]\([^()\s]+(?:\([^()\s]*\)[^()\s]*)?(?: +"[^"\n]*")?\)/, // link
]

const CODE_BETWEEN_PARAGRAPHS = /(?<=\n[^\S\n]*\n)(?:(?: {4}|\t).*\S.*(?:\n|$))+/g

export function looksLikeMarkdown(text: string): boolean {
  return (
    text.split(/\r?\n/).some(line => LINE_PATTERNS.some(pattern => pattern.test(line))) ||
    PATTERNS.some(pattern => pattern.test(text)) ||
    (text.match(CODE_BETWEEN_PARAGRAPHS)?.some(hasLinesOfCode) ?? false)
  )
}
