// Which terms and names the dictionary screen shows.
import { MAX_DICTIONARY_ENTRIES } from '#shared/dictionary/import'
import { dictionaryTermKey, validateDictionaryTerm } from '#shared/dictionary/terms'
import type { SystemContacts, UserDictionary, UserDictionaryEntry } from '#shared/settings/schema'
import type { DictionaryFilter } from './dictionary-view-state'

const SHOWN_CONTACT_NAMES = 200

interface FilterTab {
  filter: DictionaryFilter
  /** Translation key of the filter's name. */
  label: string
  count: number
}

export interface DictionaryFilters {
  total: number
  enabledCount: number
  active: DictionaryFilter
  tabs: FilterTab[]
}

/** Returns the filters of the list with their counts. While every term is enabled, "all" is the only one. */
export function dictionaryFilterTabs(entries: UserDictionary, chosen: DictionaryFilter): DictionaryFilters {
  const total = entries.length
  const enabledCount = entries.filter(({ enabled }) => enabled).length
  const all: FilterTab = { filter: 'all', label: '全部', count: total }
  if (enabledCount === total) return { total, enabledCount, active: 'all', tabs: [all] }
  return {
    total,
    enabledCount,
    active: chosen,
    tabs: [
      all,
      { filter: 'enabled', label: '已启用', count: enabledCount },
      { filter: 'disabled', label: '已停用', count: total - enabledCount },
    ],
  }
}

export interface DictionaryRecord {
  key: string
  entry: UserDictionaryEntry
}

export type DictionaryListView =
  | { kind: 'empty' }
  /** `quickAdd` is the searched word if it can be added to the dictionary, otherwise `null`. */
  | { kind: 'nothing-found'; query: string; quickAdd: string | null }
  | { kind: 'rows'; rows: DictionaryRecord[] }

export function dictionaryListView(
  entries: UserDictionary,
  filter: DictionaryFilter,
  search: string,
): DictionaryListView {
  if (entries.length === 0) return { kind: 'empty' }
  const query = search.trim()
  const wanted = query.toLocaleLowerCase()
  const records = entries.map(entry => ({ key: dictionaryTermKey(entry.canonical), entry }))
  const rows = records.filter(
    ({ key, entry }) =>
      (filter === 'all' || entry.enabled === (filter === 'enabled')) && key.includes(wanted),
  )
  if (rows.length > 0) return { kind: 'rows', rows }
  const isNew = entries.length < MAX_DICTIONARY_ENTRIES && !records.some(({ key }) => key === wanted)
  return { kind: 'nothing-found', query, quickAdd: isNew ? validateDictionaryTerm(query) : null }
}

/** The imported contacts with their names sorted; `null` before an import and after `clearContacts`. */
export function importedContacts({ names, removedNames, enabled, importedAt }: SystemContacts) {
  if (names.length === 0 && removedNames.length === 0 && !importedAt) return null
  const time = new Date(importedAt)
  return {
    names: names.toSorted(new Intl.Collator('zh-CN').compare),
    enabled,
    importedAt: Number.isNaN(time.getTime()) ? null : time,
  }
}

export type ImportedContacts = NonNullable<ReturnType<typeof importedContacts>>

/** Finds names. Without a search it returns only the first SHOWN_CONTACT_NAMES: there can be thousands. */
export function findContactNames(names: string[], search: string): { shown: string[]; hiddenCount: number } {
  const wanted = search.trim().toLocaleLowerCase()
  const found = wanted ? names.filter(name => name.toLocaleLowerCase().includes(wanted)) : names
  const shown = wanted ? found : found.slice(0, SHOWN_CONTACT_NAMES)
  return { shown, hiddenCount: found.length - shown.length }
}
