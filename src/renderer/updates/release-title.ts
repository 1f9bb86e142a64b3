const SEPARATOR = ' — '

/** Splits the title of a release, which is "Name — summary" or only a summary. */
export function splitReleaseTitle(title: string): { name: string; summary: string } {
  const at = title.indexOf(SEPARATOR)
  if (at <= 0) return { name: '', summary: title }
  return { name: title.slice(0, at).trim(), summary: title.slice(at + SEPARATOR.length).trim() }
}

export const releaseSummaryOf = (title: string) => splitReleaseTitle(title).summary

/** Shortens 9.1.0 to "9.1". */
export const shortVersion = (version: string) => version.replace(/^(\d+\.\d+)\.0$/, '$1')
