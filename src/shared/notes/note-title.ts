import { decodeCharacterReferences } from '../text/html'
import { htmlToPlainText } from '../text/html-to-text'
import type { NoteEntry } from './records'

const LONGEST_TITLE = 120

/**
 * Returns the first main heading of a note, otherwise its first line with text; empty for a note without
 * text.
 */
export function extractNoteTitle({ finalText, rawText }: Pick<NoteEntry, 'finalText' | 'rawText'>): string {
  const lines = () => htmlToPlainText(finalText || rawText).split('\n')
  const title = noteHeading(finalText) || (lines().find(line => line.trim()) ?? '')
  return title.trim().slice(0, LONGEST_TITLE)
}

/** Returns the text of the first main heading; empty without one. */
export function noteHeading(html: string): string {
  const heading = html.match(/<h1(?:\s[^>]*)?>(.*?)<\/h1>/is)?.[1] ?? ''
  return decodeCharacterReferences(heading.replace(/<[^>]*>/g, '')).trim()
}
