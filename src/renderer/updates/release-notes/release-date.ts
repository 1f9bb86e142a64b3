/** The day that the maker named, wherever it is read. */
export function formatReleaseDate(date: string, locale: string, length: 'short' | 'long'): string {
  return new Date(`${date}T00:00:00Z`).toLocaleDateString(locale, {
    timeZone: 'UTC',
    year: length === 'long' ? 'numeric' : undefined,
    month: length,
    day: 'numeric',
  })
}
