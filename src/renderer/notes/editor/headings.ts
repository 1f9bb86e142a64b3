import type { Node } from '@tiptap/pm/model'
import { percentDecoded } from '#shared/notes/note-html'

export interface NoteHeading {
  pos: number
  level: number
  text: string
}

export function readHeadings(doc: Node): NoteHeading[] {
  const headings: NoteHeading[] = []
  doc.descendants((node, pos) => {
    if (node.type.name === 'heading' && node.textContent.trim()) {
      headings.push({ pos, level: node.attrs.level, text: node.textContent })
    }
    return !node.isTextblock
  })
  return headings
}

/**
 * Finds the heading for a link like "#getting-started". Programs derive such names in different ways, but all
 * keep the letters and digits, and add a number to tell apart headings with the same text.
 */
export function headingOfLink(headings: NoteHeading[], href: string): NoteHeading | undefined {
  if (!href.startsWith('#')) return undefined
  const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]/gu, '')
  const wanted = lettersOf(percentDecoded(href))
  const seen = new Map<string, number>()
  return headings.find(({ text }) => {
    const letters = lettersOf(text)
    const count = seen.get(letters) ?? 0
    seen.set(letters, count + 1)
    return wanted === letters + (count || '')
  })
}

const OUTLINE_WINDOW_SIZE = 29

/** The headings that have a line in the closed outline, with the current one in the middle if possible. */
export function outlineWindow(count: number, current: number): { start: number; end: number } {
  const last = Math.max(0, count - OUTLINE_WINDOW_SIZE)
  const start = Math.min(last, Math.max(0, current - Math.floor(OUTLINE_WINDOW_SIZE / 2)))
  return { start, end: Math.min(count, start + OUTLINE_WINDOW_SIZE) }
}

const CURRENT_LINE = 80

/**
 * Index of the heading under which the user is reading. `tops` are the distances of the headings from the top
 * of the visible text.
 */
export function currentHeading(tops: number[]): number {
  const reached = tops.filter(top => top <= CURRENT_LINE)
  const nearest = Math.min(...reached.map(Math.abs))
  return Math.max(
    0,
    tops.findIndex(top => top <= CURRENT_LINE && Math.abs(top) === nearest),
  )
}
