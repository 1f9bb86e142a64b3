import { useMemo } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { useToday } from '../../base/useToday'
import { type NotesPageState, notesViewOf } from '../page-state'
import {
  buildNoteListRecords,
  filterNoteListRecords,
  type NoteListRecord,
  sortNoteListRecords,
} from './list-index'
import { groupNotesByRecency, type NoteGroup } from './recency'
import { useNoteSearch } from './useNoteSearch'

interface NoteList {
  /** All that the user looks for. */
  found: NoteListRecord[]
  /** As many of them as are drawn. */
  groups: NoteGroup[]
  /** Nothing is found yet, but there are hits among the notes that have still to arrive after a start. */
  isArriving: boolean
  today: number
}

export function useNoteList(state: NotesPageState, notes: NoteEntry[]): NoteList {
  const { query, folderFilter, sortMode, visibleCount } = state
  const { dateLocale } = useI18n()
  const view = notesViewOf(state)
  // The trash has no control for it: nothing must be missing there for a choice made elsewhere.
  const colorFilter = view === 'trash' ? 'all' : state.colorFilter
  const today = useToday()
  const search = useNoteSearch(query, view, notes)

  const sorted = useMemo(
    () => sortNoteListRecords(buildNoteListRecords(notes, dateLocale), sortMode),
    [notes, dateLocale, sortMode],
  )
  const found = useMemo(
    () => filterNoteListRecords(sorted, { ...search, viewMode: view, folderFilter, colorFilter }),
    [sorted, search, view, folderFilter, colorFilter],
  )
  const groups = useMemo(() => {
    const records = found.slice(0, visibleCount)
    const hasHeadings = sortMode === 'updated' && view === 'notes'
    return hasHeadings ? groupNotesByRecency(records, today) : [{ label: null, records }]
  }, [found, visibleCount, sortMode, view, today])
  const isArriving = useMemo(() => {
    // In the trash the search finds live notes, too.
    if (found.length > 0 || view === 'trash') return false
    const arrived = new Set(notes.map(({ sessionId }) => sessionId))
    return [...(search.matchSessionIds ?? [])].some(id => !arrived.has(id))
  }, [found, view, notes, search])
  return { found, groups, isArriving, today }
}
