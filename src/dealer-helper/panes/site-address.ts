import { dealerPaneUrl } from '#shared/dealer/sites'
import { hasFixtureSites } from '../fixture'
import type { DealerPaneGroup } from './pane-group'

const FIXTURE_ADDRESS = 'dealer://e2e/'

/** Whether this is a web address, or that of a page that replaces a site in automated tests. */
export function isSiteAddress(url: string): boolean {
  return /^https?:\/\//i.test(url) || (hasFixtureSites() && url.startsWith(FIXTURE_ADDRESS))
}

/** Returns the address that is loaded for the pane's question. Not every site takes the question from it. */
export function firstAddressOf({ sourceId, query }: Pick<DealerPaneGroup, 'sourceId' | 'query'>): string {
  if (!hasFixtureSites()) return dealerPaneUrl(sourceId, query)
  return `${FIXTURE_ADDRESS}${encodeURIComponent(sourceId)}?q=${encodeURIComponent(query)}`
}
