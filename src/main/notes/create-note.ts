import { randomUUID } from 'node:crypto'
import type { NoteEntry } from '#shared/notes/records'
import type { AppSnapshot } from '#shared/snapshot/records'
import { currentDemoRevision } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import { currentUiLanguage, mt } from '../base/language'
import type { NotesStore } from '../database/stores'

/** Adds an empty note under the next free "Untitled" heading. */
export async function createNote(notes: Pick<NotesStore, 'list' | 'append'>): Promise<AppSnapshot> {
  const revision = currentDemoRevision()
  const existing = await notes.list(currentUiLanguage())
  // If demo mode was switched on or off meanwhile, the store has other notes, and the new one isn't added.
  if (revision === currentDemoRevision())
    await notes.append(emptyNote(nextUntitledHeading(existing, mt('未命名'))))
  return broadcastSnapshot()
}

function emptyNote(heading: string): NoteEntry {
  return {
    sessionId: randomUUID(),
    createdAt: new Date().toISOString(),
    rawText: '',
    finalText: `<h1>${heading}</h1><p></p>`,
    hasAudio: false,
    colorTag: 'blue',
    attachments: [],
  }
}

/** Returns the title with the lowest number that isn't in use yet: "Untitled", "Untitled 1" and so on. */
export function nextUntitledHeading(notes: Pick<NoteEntry, 'finalText'>[], title: string): string {
  const taken = new Set(
    notes.map(note => {
      const heading = note.finalText.match(/^<h1>([^<]*)<\/h1>/)?.[1]
      if (!heading?.startsWith(title)) return null
      const number = heading.slice(title.length).match(/^(?:\s(\d+))?$/)
      return number && Number(number[1] ?? 0)
    }),
  )
  let number = 0
  while (taken.has(number)) number++
  return number === 0 ? title : `${title} ${number}`
}
