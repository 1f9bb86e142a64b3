// Addresses of the application's pages. They are one document; the hash says which part of it a window shows.
import type { ResolvedTheme } from './appearance'

/** Name of the script that runs in the application's pages before their own scripts. */
export const PAGE_BRIDGE = 'page-bridge'

const ENTRY_PAGE = 'http://nuv.localhost/index.html'

export function rendererUrl(route?: string): string {
  return route === undefined ? ENTRY_PAGE : `${ENTRY_PAGE}#/${route}`
}

/**
 * Adds the colour scheme to a page's address. The page reads it there, so that its first paint has the right
 * colours.
 */
export function withThemeQuery(pageUrl: string, theme: ResolvedTheme): string {
  const url = new URL(pageUrl)
  url.searchParams.set('theme', theme)
  return url.href
}

export function urlWithoutHashAndQuery(address: string): string | null {
  if (!URL.canParse(address)) return null
  const url = new URL(address)
  url.hash = ''
  url.search = ''
  return url.href
}
