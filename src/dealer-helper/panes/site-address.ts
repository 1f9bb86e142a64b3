import { dealerPaneUrl } from '#shared/dealer/sites'
import { hasFixtureSites } from '../fixture'
import type { DealerPaneGroup } from './pane-group'

const FIXTURE_ADDRESS = 'dealer://e2e/'

/** An address of the web, or of a page that stands for one in automated runs. */
export function isSiteAddress(url: string): boolean {
  return /^https?:\/\//i.test(url) || (hasFixtureSites() && url.startsWith(FIXTURE_ADDRESS))
}

/** Where the site answers the pane's question. */
export function firstAddressOf({ sourceId, query }: Pick<DealerPaneGroup, 'sourceId' | 'query'>): string {
  if (!hasFixtureSites()) return dealerPaneUrl(sourceId, query)
  return `${FIXTURE_ADDRESS}${encodeURIComponent(sourceId)}?q=${encodeURIComponent(query)}`
}
