/**
 * A list's records, which work out what is shown of an entry, or found and sorted by, when that is first asked for. Each
 * stays for as long as its entry is the same object and the dates are written in the same way.
 */
export function keptRecords<Entry extends object, Record>(make: (entry: Entry, locale: string) => Record) {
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
