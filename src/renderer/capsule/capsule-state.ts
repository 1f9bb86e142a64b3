// How the capsule selects, formats and copies the notes in its snapshot.
import { noteEntryPlainText } from '#shared/capsule/drag-payload'
import type { CapsuleFilter } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { formatDay, formatTimeOfDay } from '../base/time-labels'

export function filterNotesByColor(notes: NoteEntry[], filter: CapsuleFilter): NoteEntry[] {
  return filter === 'all' ? notes : notes.filter(({ colorTag }) => colorTag === filter)
}

/** The text of a note as other applications get it, split into the first line and the rest. */
export function capsuleNoteText(note: NoteEntry): { title: string; rest: string } {
  const [title = '', ...lines] = noteEntryPlainText(note).trimStart().split('\n')
  return { title, rest: lines.join('\n').replace(/^\n+/, '') }
}

/** Copies the text of a note. Resolves to false when the clipboard can't be written. */
export async function copyNote(note: NoteEntry): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(noteEntryPlainText(note))
    return true
  } catch (error) {
    console.warn('[capsule] copy failed', error)
    return false
  }
}

/**
 * The note above or below the selected one, for the arrow keys. At the end of the list it is the selected
 * note itself; without a selection it is the first one.
 */
export function neighbourOf(
  notes: NoteEntry[],
  selectedId: string | null,
  step: 1 | -1,
): NoteEntry | undefined {
  const place = notes.findIndex(({ sessionId }) => sessionId === selectedId)
  return place < 0 ? notes[0] : (notes[place + step] ?? notes[place])
}

/** The time of day for a note that was changed today, otherwise the day. */
export function capsuleNoteTimeLabel(
  { updatedAt, createdAt }: NoteEntry,
  locale: string,
  now = new Date(),
): string {
  const time = new Date(updatedAt ?? createdAt)
  return time.toDateString() === now.toDateString()
    ? formatTimeOfDay(time.getTime())
    : formatDay(time.getTime(), locale, 'short', now.getTime())
}

/** The beginning of the file's extension, or "FILE" if it has none, shown instead of a preview. */
export function attachmentExtensionLabel(fileName: string): string {
  return (
    fileName
      .match(/\.([^.]+)$/)?.[1]
      ?.toUpperCase()
      .slice(0, 4) ?? 'FILE'
  )
}
