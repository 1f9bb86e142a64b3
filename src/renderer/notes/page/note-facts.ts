import type { NoteEntry } from '#shared/notes/records'
import { countNonSpaceChars } from '#shared/text/html'
import { htmlToPlainText } from '#shared/text/html-to-text'

/** The text of a note. A dictated note that has none yet shows its transcript. */
export function noteBody({ finalText, rawText }: Pick<NoteEntry, 'finalText' | 'rawText'>): string {
  return finalText || rawText
}

export function noteCharCount(text: string): number {
  return countNonSpaceChars(htmlToPlainText(text))
}

export function formatNoteDateTime(isoTime: string, dateLocale: string): string {
  return new Intl.DateTimeFormat(dateLocale, {
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
    hourCycle: 'h23',
  }).format(new Date(isoTime))
}
