import type { InstalledApp } from '#shared/settings/schema'

/** Number of rows below the visible ones whose icons are loaded in advance. */
export const ICONS_AHEAD = 24
export const APP_ROW_HEIGHT = 48

/** Finds the applications whose name and identifier together contain every word of the query. */
export function findApps(apps: readonly InstalledApp[], query: string): InstalledApp[] {
  const words = query.toLowerCase().split(/\s+/)
  return apps.filter(({ name, identifier }) => {
    const text = `${name} ${identifier}`.toLowerCase()
    return words.every(word => text.includes(word))
  })
}

/** Number of rows, from the top of the list, whose icons are needed at its scroll position. */
export function wantedIconCount({
  scrollTop,
  clientHeight,
}: Pick<Element, 'scrollTop' | 'clientHeight'>): number {
  return Math.ceil((scrollTop + clientHeight) / APP_ROW_HEIGHT) + ICONS_AHEAD
}
