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
 * The one to which a link like "#getting-started" leads. Programs make such names in ways of their own: letters and digits are
 * the same in all, and a number tells apart headings of the same words.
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

/** The headings that get a line of their own, with the current one in the middle where there is room. */
export function outlineWindow(count: number, current: number): { start: number; end: number } {
  const last = Math.max(0, count - OUTLINE_WINDOW_SIZE)
  const start = Math.min(last, Math.max(0, current - Math.floor(OUTLINE_WINDOW_SIZE / 2)))
  return { start, end: Math.min(count, start + OUTLINE_WINDOW_SIZE) }
}

const CURRENT_LINE = 80

/** The heading under which somebody reads: `tops` are measured from the top of what is seen. */
export function currentHeading(tops: number[]): number {
  const reached = tops.filter(top => top <= CURRENT_LINE)
  const nearest = Math.min(...reached.map(Math.abs))
  return Math.max(
    0,
    tops.findIndex(top => top <= CURRENT_LINE && Math.abs(top) === nearest),
  )
}
