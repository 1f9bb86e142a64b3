/*
 * Condenses a stored note into a record for the agent. The title is worked out first, since the
 * preview leaves it out.
 */
import { extractNoteTitle } from '#shared/notes/note-title'
import type { NoteEntry } from '#shared/notes/records'
import { htmlToPlainText } from '#shared/text/html-to-text'
import type { AgentNoteSummary } from './environment'

const LONGEST_PREVIEW = 160

export function noteSummaryForAgent(note: NoteEntry): AgentNoteSummary {
  const { sessionId, colorTag, folderId = null, createdAt, updatedAt } = note
  const title = extractNoteTitle(note)
  return {
    id: sessionId,
    title,
    preview: notePreview(note, title),
    colorTag,
    folderId,
    createdAt,
    updatedAt,
    version: noteVersion(note),
  }
}

export function noteVersion({ updatedAt, createdAt }: NoteEntry): string {
  return updatedAt ?? createdAt
}

/** Returns the beginning of a note's text, without the title. */
function notePreview({ finalText, rawText }: NoteEntry, title: string): string {
  const text = htmlToPlainText(finalText || rawText)
  // Only an exact match at the start is cut: title "Plan" and text "Plan\n\nBuy  milk" give "Buy
  // milk". An empty title cuts nothing.
  const rest = text.startsWith(title) ? text.slice(title.length) : text
  return rest.replace(/\s+/g, ' ').trim().slice(0, LONGEST_PREVIEW)
}
