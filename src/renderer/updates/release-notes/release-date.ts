/** Formats the date of a release. In UTC it is the same day in every time zone. */
export function formatReleaseDate(date: string, locale: string, length: 'short' | 'long'): string {
  return new Date(`${date}T00:00:00Z`).toLocaleDateString(locale, {
    timeZone: 'UTC',
    year: length === 'long' ? 'numeric' : undefined,
    month: length,
    day: 'numeric',
  })
}
