import type { NoteEntry } from '#shared/notes/records'
import { decodeCharacterReferences, htmlToPlainText } from '#shared/text/html'

const LONGEST_TITLE = 120

/** The first heading, else the first line; empty for a note without text. */
export function extractNoteTitle({ finalText, rawText }: Pick<NoteEntry, 'finalText' | 'rawText'>): string {
  const heading = finalText.match(/<h1(?:\s[^>]*)?>(.*?)<\/h1>/is)?.[1] ?? ''
  const title = decodeCharacterReferences(heading.replace(/<[^>]*>/g, '')).trim()
  const lines = () => htmlToPlainText(finalText || rawText).split('\n')
  const line = title || (lines().find(text => text.trim()) ?? '')
  return line.trim().slice(0, LONGEST_TITLE)
}
