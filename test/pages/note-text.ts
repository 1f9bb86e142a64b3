import {
  markdownToNoteHtml,
  noteHtmlToMarkdown,
  withHeadlessEditor,
} from '../../src/renderer/note-text/conversion'
import { sanitizeNoteHtml } from '../../src/renderer/note-text/sanitize'

export { markdownToNoteHtml, noteHtmlToMarkdown }

/**
 * Returns the HTML of a note as the editor writes it, the Markdown made from that, and the HTML made from the
 * Markdown.
 */
export function roundTrip(html: string, assetMode: 'assets-dir' | 'keep') {
  const before = withHeadlessEditor(editor => {
    editor.commands.setContent(html)
    return sanitizeNoteHtml(editor.getHTML())
  })
  const markdown = noteHtmlToMarkdown(before, { assetMode })
  return { before, markdown, after: markdownToNoteHtml(markdown) }
}
