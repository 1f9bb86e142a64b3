import type { InstalledApp } from '#shared/settings/schema'

/** Icons are asked for a little ahead of what can be seen. */
export const ICONS_AHEAD = 24
export const APP_ROW_HEIGHT = 48

/** Those whose name and identifier together hold every word. */
export function findApps(apps: readonly InstalledApp[], query: string): InstalledApp[] {
  const words = query.toLowerCase().split(/\s+/)
  return apps.filter(({ name, identifier }) => {
    const text = `${name} ${identifier}`.toLowerCase()
    return words.every(word => text.includes(word))
  })
}

/** How many rows from the top want icons, in a list that is scrolled so far. */
export function wantedIconCount({
  scrollTop,
  clientHeight,
}: Pick<Element, 'scrollTop' | 'clientHeight'>): number {
  return Math.ceil((scrollTop + clientHeight) / APP_ROW_HEIGHT) + ICONS_AHEAD
}
