// What the capsule shows of the notes that it is given.
import { BoundedMap } from '#shared/bounded-map'
import type { CapsuleFilter } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { notePlainText } from '../note-text/plain-text'

const PREVIEW_CACHE_LIMIT = 2000
const previews = new BoundedMap<string, string>(PREVIEW_CACHE_LIMIT)

export function filterNotesByColor(notes: NoteEntry[], filter: CapsuleFilter): NoteEntry[] {
  return filter === 'all' ? notes : notes.filter(({ colorTag }) => colorTag === filter)
}

/** All words of a note in one line. */
export function notePreviewText(html: string): string {
  return notePlainText(html).replace(/\s+/g, ' ')
}

export function cachedNotePreview({ finalText, rawText }: NoteEntry): string {
  const html = finalText || rawText
  const known = previews.get(html)
  if (known !== undefined) return known
  const preview = notePreviewText(html)
  previews.set(html, preview)
  return preview
}

/** Tells whether the words are in the clipboard. */
export async function copyNote(note: NoteEntry): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(cachedNotePreview(note))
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
    ? time.toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit' })
    : time.toLocaleDateString(locale, { month: 'short', day: 'numeric' })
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
