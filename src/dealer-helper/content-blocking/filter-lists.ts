import type { AdblockListId } from '#shared/settings/vocabulary'

export const ADBLOCK_LIST_URLS: Record<AdblockListId, string> = {
  easylist: 'https://easylist.to/easylist/easylist.txt',
  'easylist-china': 'https://easylist-downloads.adblockplus.org/easylistchina.txt',
  'qelm-annoyance': 'https://filters.adtidy.org/extension/ublock/filters/224.txt',
  easyprivacy: 'https://easylist.to/easylist/easyprivacy.txt',
  'easylist-cookie': 'https://secure.fanboy.co.nz/fanboy-cookiemonster.txt',
}

/**
 * First characters of a filter list. A response that begins differently is the sign-in page of a public
 * network, or an error page.
 */
const LIST_BEGINNING = /^\s*[[!]/

export type Fetch = (url: string) => Promise<Response>

export async function downloadList(url: string, fetch: Fetch): Promise<string> {
  const response = await fetch(url)
  const text = await response.text()
  if (!response.ok || !LIST_BEGINNING.test(text))
    throw new Error(`${url} is no filter list (${response.status})`)
  return text
}
