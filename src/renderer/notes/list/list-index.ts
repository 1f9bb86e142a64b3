import type { NoteColorTag } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { noteExcerpt, notePlainText, noteTitleLine } from '../../note-text/plain-text'
import { cachedRecords } from '../../widgets/cached-records'

/** A note with the values that the list shows, searches and sorts by. */
export class NoteListRecord {
  readonly entry: NoteEntry
  readonly #locale: string
  #excerpt: string | undefined
  #searchText: string | undefined
  #dateLabel: string | undefined
  #updatedSortMs: number | undefined
  #createdSortMs: number | undefined

  constructor(entry: NoteEntry, locale: string) {
    this.entry = entry
    this.#locale = locale
  }

  get sessionId(): string {
    return this.entry.sessionId
  }

  get folderId(): string | null {
    return this.entry.folderId ?? null
  }

  get colorTag(): NoteColorTag {
    return this.entry.colorTag
  }

  get hasAudio(): boolean {
    return this.entry.hasAudio
  }

  get timestampIso(): string {
    return this.entry.updatedAt ?? this.entry.createdAt
  }

  get updatedSortMs(): number {
    this.#updatedSortMs ??= Date.parse(this.timestampIso) || 0
    return this.#updatedSortMs
  }

  get createdSortMs(): number {
    this.#createdSortMs ??= Date.parse(this.entry.createdAt) || 0
    return this.#createdSortMs
  }

  get title(): string {
    return noteTitleLine(this.#body)
  }

  /** The beginning of the text below the title. */
  get excerpt(): string {
    this.#excerpt ??= noteExcerpt(this.#body)
    return this.#excerpt
  }

  get dateLabel(): string {
    this.#dateLabel ??= this.updatedSortMs ? dateFormat(this.#locale).format(this.updatedSortMs) : ''
    return this.#dateLabel
  }

  /** The text of the note and, if it was dictated, the transcript, in lower case. */
  get searchText(): string {
    this.#searchText ??= [...new Set([this.#body, this.entry.rawText])]
      .map(notePlainText)
      .join('\n')
      .toLowerCase()
    return this.#searchText
  }

  get #body(): string {
    return this.entry.finalText || this.entry.rawText
  }
}

const DATE_AND_TIME: Intl.DateTimeFormatOptions = {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
}

let latestFormat: { locale: string; format: Intl.DateTimeFormat } | undefined

/** Keeps the format of the last locale: creating one takes as long as formatting a hundred dates. */
function dateFormat(locale: string): Intl.DateTimeFormat {
  if (latestFormat?.locale !== locale) {
    latestFormat = { locale, format: new Intl.DateTimeFormat(locale, DATE_AND_TIME) }
  }
  return latestFormat.format
}

export const buildNoteListRecords = cachedRecords(
  (entry: NoteEntry, locale) => new NoteListRecord(entry, locale),
)

/** Pinned notes first, then those that were changed last or, in the mode "created", the newest. */
export function sortNoteListRecords(
  records: NoteListRecord[],
  mode: 'updated' | 'created',
): NoteListRecord[] {
  const key = mode === 'created' ? 'createdSortMs' : 'updatedSortMs'
  return records.toSorted(
    (a, b) => Number(b.entry.isPinned ?? false) - Number(a.entry.isPinned ?? false) || b[key] - a[key],
  )
}

export interface NoteListFilter {
  query: string
  /** Notes that the main process has found. `null` without an answer: the list searches its own texts. */
  matchSessionIds: ReadonlySet<string> | null
  viewMode: 'notes' | 'trash'
  /** The selected folder: its id, "all", "uncategorized" or "trash". */
  folderFilter: string
  colorFilter: NoteColorTag | 'all'
}

export function filterNoteListRecords(records: NoteListRecord[], filter: NoteListFilter): NoteListRecord[] {
  const { matchSessionIds, viewMode, folderFilter, colorFilter } = filter
  const query = filter.query.trim().toLowerCase()
  const isInFolder = (record: NoteListRecord) => {
    if (viewMode === 'trash' || folderFilter === 'all' || folderFilter === 'trash') return true
    return folderFilter === 'uncategorized' ? record.folderId === null : record.folderId === folderFilter
  }
  // Only a search with a digit can mean a date: for any other, don't format the dates of all notes.
  const mayBeDate = /\d/.test(query)
  const isFound = (record: NoteListRecord) =>
    !query ||
    (matchSessionIds?.has(record.sessionId) ?? record.searchText.includes(query)) ||
    (mayBeDate && record.dateLabel.toLowerCase().includes(query))
  return records.filter(
    record =>
      isInFolder(record) && (colorFilter === 'all' || record.colorTag === colorFilter) && isFound(record),
  )
}
