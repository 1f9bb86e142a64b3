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
  /** All notes that match the search and the filters. */
  found: NoteListRecord[]
  /** The matching notes that are rendered, under their headings. */
  groups: NoteGroup[]
  /** True when nothing matches yet, but the search has found notes that the page hasn't received yet. */
  isArriving: boolean
  today: number
}

export function useNoteList(state: NotesPageState, notes: NoteEntry[]): NoteList {
  const { query, folderFilter, sortMode, visibleCount } = state
  const { dateLocale } = useI18n()
  const view = notesViewOf(state)
  // The trash has no colour filter: one that was set in the list must not hide notes here.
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
    // In the trash, found notes that are missing aren't waited for: the search also finds notes outside it.
    if (found.length > 0 || view === 'trash') return false
    const arrived = new Set(notes.map(({ sessionId }) => sessionId))
    return [...(search.matchSessionIds ?? [])].some(id => !arrived.has(id))
  }, [found, view, notes, search])
  return { found, groups, isArriving, today }
}
