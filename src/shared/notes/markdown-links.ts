// Links and pictures in Markdown text, found without parsing it.

/**
 * The groups are the text up to the target, blanks, the target in angle brackets or the bare one, and the rest. A label
 * may hold an escaped "]", a target pairs of parentheses.
 *
 * No part is longer than 1,000 characters: without a limit, a text of nothing but brackets takes hours.
 */
export const MARKDOWN_LINK_PATTERN =
  /(!?\[(?:\\[\s\S]|[^[\]\\]){0,1000}\]\()(\s*)(?:<([^>\n]{0,1000})>|((?:\([^()\s]{0,1000}\)|[^)\s]){1,1000}))(\s*(?:(?:"[^"]*"|'[^']*')\s*)?\))/g

/** Groups as above: `[label]: target`, to which links elsewhere in the text refer. No footnotes. */
const LINK_DEFINITION_PATTERN =
  /^( {0,3}\[(?!\^)(?:\\.|[^[\]\\]){1,1000}\]:)([ \t]*)(?:<([^>\n]*)>|(\S+))(.*)$/gm

/** Groups as above: many documents have their pictures as HTML. */
const IMAGE_TAG_PATTERN = /(<img\s(?:[^>]{0,1000}\s)?src=["'])()()([^"'>]+)(["'])/gi

const PATTERNS = [MARKDOWN_LINK_PATTERN, LINK_DEFINITION_PATTERN, IMAGE_TAG_PATTERN]

/** Replaces the targets that stand in the map; label and title stay. */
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

/** A target as Markdown writes it. */
export function linkTarget(target: string): string {
  return /[\s()]/.test(target) ? `<${target}>` : target
}

/** All targets, each once, in the order in which they appear. */
export function listLinkTargets(markdown: string): string[] {
  const links = PATTERNS.flatMap(pattern => [...markdown.matchAll(pattern)]).sort((a, b) => a.index - b.index)
  const targets = links.map(([, , , inBrackets, bare]) => (inBrackets || bare || '').trim())
  return [...new Set(targets)].filter(Boolean)
}

export function listRelativeLinkTargets(markdown: string): string[] {
  return listLinkTargets(markdown).filter(isRelativeLinkTarget)
}

/** Neither an address nor a place on a disk nor one in the text itself. */
export function isRelativeLinkTarget(target: string): boolean {
  return target !== '' && !/^(?:[#/\\]|[a-z][a-z0-9+.-]*:)/i.test(target) && !target.includes('\0')
}
