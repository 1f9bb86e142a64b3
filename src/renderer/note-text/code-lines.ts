const CODE_LINES = [
  /[{}[\];=\\(]$|\w\(.*\)[:,;]?$|\/>$|<\/\w+>$/, // ends as a command or a part of one
  /^\s*(?:#|\/\/|\/\*|\*\/|<\/|[}\])]|\$ |@\w+$|<\w[^>]*>$)/, // begins so
  /^\s*(?:(?:def|return|import|elif|const|function|echo|raise|SELECT|FROM|WHERE)\b|(?:try|else):)/,
  /^\s*(?:(?:npm|git|sudo|pip|cd|apt) \S|[a-z][\w./-]*\s(?:.*\s)?--?[a-z])/, // a command of the shell
  /^\s*(?:- )?(?:"[^"]+":|[a-z][\w-]*:(?:\s+\S+)?$)/, // a value with its name
  /[\w\])] ?(?:[:+=]?=|[=-]>) ?\S|\$\w|&&|\|\||::|\w\(\)/,
  /^[^\p{L}\p{N}]{2,}$/u, // a drawing
]
const LEAST_CODE_SHARE = 0.4

/** Addresses, poems and the paragraphs of a novel are indented as programs are, but few of their lines look like one. */
export function hasLinesOfCode(text: string): boolean {
  const lines = text.split(/\s*\n/).filter(Boolean)
  const code = lines.filter(line => CODE_LINES.some(pattern => pattern.test(line)))
  return code.length / lines.length >= LEAST_CODE_SHARE
}
