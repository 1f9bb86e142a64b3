import type { ExportNotesMarkdownBatchPayload, NoteEntry } from '#shared/notes/records'
import { noteTitleLine } from '../note-text/plain-text'
import { newestNoteMarkdown } from './saving/newest-text'

type ExportItem = ExportNotesMarkdownBatchPayload['items'][number]

const EXPORT_TITLE_MAX_CHARS = 30
const LONGEST_STRETCH_MS = 16

/**
 * Converts notes to Markdown for an export into one folder. Hundreds of notes take seconds, so the conversion
 * pauses regularly for the user's clicks and keys.
 */
export async function buildExportItems(notes: NoteEntry[]): Promise<ExportItem[]> {
  const items: ExportItem[] = []
  let stretchBegan = performance.now()
  for (const note of notes) {
    const markdown = await newestNoteMarkdown(note)
    items.push({ sessionId: note.sessionId, markdown, titleHint: exportTitleOf(note) || undefined })
    if (performance.now() - stretchBegan < LONGEST_STRETCH_MS) continue
    await new Promise(resolve => setTimeout(resolve))
    stretchBegan = performance.now()
  }
  return items
}

/** Leaves out deleted notes, and those with neither text nor files. */
export async function buildAllNotesExportItems(notes: NoteEntry[]): Promise<ExportItem[]> {
  const live = notes.filter(note => !note.deletedAt)
  const withFiles = new Set(live.filter(note => note.attachments.length > 0).map(note => note.sessionId))
  const items = await buildExportItems(live)
  return items.filter(({ sessionId, markdown }) => markdown.trim() || withFiles.has(sessionId))
}

export function exportTitleOf({ finalText, rawText }: NoteEntry): string {
  return [...noteTitleLine(finalText || rawText)].slice(0, EXPORT_TITLE_MAX_CHARS).join('').trim()
}
