// The pages' addresses. All windows load the same page: the hash says which part of it they are.
import type { ResolvedTheme } from './appearance'

/** The script that every page finds loaded before its own. */
export const PAGE_BRIDGE = 'page-bridge'

const ENTRY_PAGE = 'http://nuv.localhost/index.html'

export function rendererUrl(route?: string): string {
  return route === undefined ? ENTRY_PAGE : `${ENTRY_PAGE}#/${route}`
}

/** A page reads its colour scheme from its address, so that its first paint is right. */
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
