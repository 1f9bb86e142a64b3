import type { NoteEntry } from '#shared/notes/records'
import { getNoteSaveQueue, resolveSaveSessionHtml } from './save-queue'

/** The newest text of a note, saved or not: HTML, Markdown or a plain transcript. */
export function newestNoteText(note: NoteEntry): string {
  const session = getNoteSaveQueue().getSession(note.sessionId)
  if (session.kind === 'clean') return note.finalText || note.rawText
  const isMarkdownOnly = session.kind === 'source-dirty' && !resolveSaveSessionHtml(session).ok
  return isMarkdownOnly ? session.markdown : session.readHtml()
}

/** Converts the newest text to Markdown. The code for this is loaded when it is first needed. */
export async function newestNoteMarkdown(
  note: NoteEntry,
  assetMode: 'assets-dir' | 'keep' = 'assets-dir',
): Promise<string> {
  const { noteHtmlToMarkdown } = await import('../../note-text/conversion')
  return noteHtmlToMarkdown(newestNoteText(note), { assetMode, attachments: note.attachments })
}
