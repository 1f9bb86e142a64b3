import { renderNoteMarkdown } from './markdown-renderer'

/** Converts a dictated text, which may have lists and other Markdown, to note HTML. */
export function renderDictatedText(text: string): string {
  return renderNoteMarkdown(keepSingleLine(text))
}

/**
 * Escapes the sign that would make a single line a list item, a quote or a heading in Markdown, as in "3. June",
 * "> 5", "# 2" or "1.". Leaves "- [ ] call Ada" and "# Plan", which nobody says or writes otherwise, and all texts
 * of several lines.
 */
export function keepSingleLine(text: string): string {
  const sign = /^(\s*\d*)(?=[.)](?!\S)|[-+*](?!\S|\s+\[)|>|#(?!\S|\s+[^\s\d]))/
  return text.trim().includes('\n') ? text : text.replace(sign, '$1\\')
}
