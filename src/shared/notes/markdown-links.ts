// Finds links and pictures in Markdown text with regular expressions, without parsing the text.

/**
 * Matches links and pictures. The groups are the text up to the target, blanks, the target in angle brackets
 * or the bare target, and the rest. A label may contain an escaped "]", a target pairs of parentheses.
 *
 * Labels and targets are limited to about 1,000 characters: without a limit, matching a text of nothing but
 * brackets takes hours.
 */
export const MARKDOWN_LINK_PATTERN =
  /(!?\[(?:\\[\s\S]|[^[\]\\]){0,1000}\]\()(\s*)(?:<([^>\n]{0,1000})>|((?:\([^()\s]{0,1000}\)|[^)\s]){1,1000}))(\s*(?:(?:"[^"]*"|'[^']*')\s*)?\))/g

/**
 * Matches link definitions such as `[label]: target`, to which links elsewhere in the text refer, but no
 * footnotes. Its groups are those of `MARKDOWN_LINK_PATTERN`.
 */
const LINK_DEFINITION_PATTERN =
  /^( {0,3}\[(?!\^)(?:\\.|[^[\]\\]){1,1000}\]:)([ \t]*)(?:<([^>\n]*)>|(\S+))(.*)$/gm

/** Matches HTML images, which many Markdown documents use, with the groups of `MARKDOWN_LINK_PATTERN`. */
const IMAGE_TAG_PATTERN = /(<img\s(?:[^>]{0,1000}\s)?src=["'])()()([^"'>]+)(["'])/gi

const PATTERNS = [MARKDOWN_LINK_PATTERN, LINK_DEFINITION_PATTERN, IMAGE_TAG_PATTERN]

/** Replaces the link targets that are keys of `targets`. Labels and titles stay. */
export function rewriteMarkdownLinkUrls(markdown: string, targets: ReadonlyMap<string, string>): string {
  if (targets.size === 0) return markdown
  const rewrite = (
    link: string,
    before: string,
    blanks: string,
    inBrackets: string,
    bare: string,
    after: string,
  ) => {
    const target = targets.get((inBrackets || bare || '').trim())
    return target === undefined ? link : before + blanks + linkTarget(target) + after
  }
  return PATTERNS.reduce((text, pattern) => text.replace(pattern, rewrite), markdown)
}

/** Writes a target as Markdown needs it: in angle brackets when it contains blanks or parentheses. */
export function linkTarget(target: string): string {
  return /[\s()]/.test(target) ? `<${target}>` : target
}

/** Returns all link targets, each once, in the order of the text. */
export function listLinkTargets(markdown: string): string[] {
  const links = PATTERNS.flatMap(pattern => [...markdown.matchAll(pattern)]).sort((a, b) => a.index - b.index)
  const targets = links.map(([, , , inBrackets, bare]) => (inBrackets || bare || '').trim())
  return [...new Set(targets)].filter(Boolean)
}

export function listRelativeLinkTargets(markdown: string): string[] {
  return listLinkTargets(markdown).filter(isRelativeLinkTarget)
}

/** Whether a link target is a relative path: no URL, no absolute path and no place in the text itself. */
export function isRelativeLinkTarget(target: string): boolean {
  return target !== '' && !/^(?:[#/\\]|[a-z][a-z0-9+.-]*:)/i.test(target) && !target.includes('\0')
}
