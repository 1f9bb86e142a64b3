/**
 * Makes a function that turns a list's entries into records. A record computes on first use what a list shows
 * of an entry and what it searches and sorts by. It is cached until the entry is replaced by a new object, or
 * the locale changes.
 */
export function cachedRecords<Entry extends object, Record>(make: (entry: Entry, locale: string) => Record) {
  const known = new WeakMap<Entry, { locale: string; record: Record }>()
  const recordOf = (entry: Entry, locale: string) => {
    const kept = known.get(entry)
    if (kept?.locale === locale) return kept.record
    const record = make(entry, locale)
    known.set(entry, { locale, record })
    return record
  }
  return (entries: Entry[], locale: string) => entries.map(entry => recordOf(entry, locale))
}
