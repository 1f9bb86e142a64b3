// What the capsule shows of the notes that it is given.
import { noteEntryPlainText } from '#shared/capsule/drag-payload'
import type { CapsuleFilter } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { formatDay, formatTimeOfDay } from '../base/time-labels'

export function filterNotesByColor(notes: NoteEntry[], filter: CapsuleFilter): NoteEntry[] {
  return filter === 'all' ? notes : notes.filter(({ colorTag }) => colorTag === filter)
}

/** The whole text as other applications get it; the title is its first line. */
export function capsuleNoteText(note: NoteEntry): { title: string; rest: string } {
  const [title = '', ...lines] = noteEntryPlainText(note).trimStart().split('\n')
  return { title, rest: lines.join('\n').replace(/^\n+/, '') }
}

/** Tells whether the words are in the clipboard. */
export async function copyNote(note: NoteEntry): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(noteEntryPlainText(note))
    return true
  } catch (error) {
    console.warn('[capsule] copy failed', error)
    return false
  }
}

/** The note that an arrow key leads to; the first one where none is chosen yet. */
export function neighbourOf(
  notes: NoteEntry[],
  selectedId: string | null,
  step: 1 | -1,
): NoteEntry | undefined {
  const place = notes.findIndex(({ sessionId }) => sessionId === selectedId)
  return place < 0 ? notes[0] : (notes[place + step] ?? notes[place])
}

/** The time of what is from today, else the day. */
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

/** What a tile says of a file that it can't show. */
export function attachmentExtensionLabel(fileName: string): string {
  return (
    fileName
      .match(/\.([^.]+)$/)?.[1]
      ?.toUpperCase()
      .slice(0, 4) ?? 'FILE'
  )
}
