// Builds the request for each search provider and reads its response.
import { decodeHTMLStrict } from 'entities'
import { z } from 'zod'
import { SEARCH_SERVICES } from '#shared/agent/search-services'
import type { OwnSearchProvider } from '#shared/settings/vocabulary'
import type { SearchCredentials } from '../settings/model-config-store'
import type { WebSearchResult } from '../tools/environment'

export interface SearchRequest {
  address: string
  options: { method?: 'POST'; headers: Record<string, string>; body?: string }
  /** Reads the search results from the provider's response. Throws when it isn't JSON. */
  readResults(answer: string): WebSearchResult[]
}

/**
 * Nothing is known about the fields of a result until `toSearchResult` checks them, so they are
 * all `unknown`.
 */
type Hit = Record<string, unknown>

interface SearchService {
  request(key: string, query: string, count: number): Pick<SearchRequest, 'address' | 'options'>
  results(answer: Hit): unknown
  /** Returns the title, address, snippet and date of a search result. */
  read(hit: Hit): [title: unknown, url: unknown, snippet: unknown, publishedAt: unknown]
}

const { tavily, brave, exa } = SEARCH_SERVICES

/**
 * The functions in this table use `post`, `joinHighlights` and `recordSchema`, which are defined
 * further down. That works because they are called only after the module has loaded.
 */
const SERVICES: Record<OwnSearchProvider, SearchService> = {
  tavily: {
    request: (key, query, count) => ({
      address: `${tavily.origin}/search`,
      options: post({ Authorization: `Bearer ${key}` }, { query, max_results: count, search_depth: 'basic' }),
    }),
    results: answer => answer.results,
    read: hit => [hit.title, hit.url, hit.content, hit.published_date],
  },
  brave: {
    request: (key, query, count) => ({
      address: `${brave.origin}/res/v1/web/search?q=${encodeURIComponent(query)}&count=${count}`,
      options: { headers: { 'X-Subscription-Token': key, Accept: 'application/json' } },
    }),
    // Brave nests its list in `web`. If that is missing, the schema gives an empty record, so the
    // list is undefined and is later read as empty.
    results: answer => recordSchema.parse(answer.web).results,
    read: hit => [hit.title, hit.url, hit.description, hit.page_age ?? hit.age],
  },
  exa: {
    request: (key, query, count) => ({
      address: `${exa.origin}/search`,
      options: post(
        { 'x-api-key': key },
        { query, numResults: count, type: 'auto', contents: { highlights: true } },
      ),
    }),
    results: answer => answer.results,
    // The snippet is the first of the three that isn't empty. `joinHighlights` returns an empty
    // string if there is nothing to join, which makes `||` go on to `text`.
    read: hit => [
      hit.title,
      hit.url,
      joinHighlights(hit.highlights) || hit.text || hit.summary,
      hit.publishedDate,
    ],
  },
}

const post = (headers: Record<string, string>, body: object): SearchRequest['options'] => ({
  method: 'POST',
  headers: { ...headers, 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
})

const joinHighlights = (highlights: unknown) =>
  Array.isArray(highlights) ? highlights.filter(text => typeof text === 'string').join(' … ') : ''

/**
 * Anything that isn't a record becomes an empty one instead of an error. One malformed entry in a
 * list is therefore dropped later for its missing address, and the other entries survive.
 */
const recordSchema = z.record(z.string(), z.unknown()).catch({})
const recordsSchema = z.array(recordSchema).catch([])

export function buildSearchRequest(
  { provider, apiKey }: SearchCredentials,
  query: string,
  count: number,
): SearchRequest {
  const service = SERVICES[provider]
  return {
    ...service.request(apiKey, query, count),
    readResults(answer) {
      const hits = recordsSchema.parse(service.results(recordSchema.parse(JSON.parse(answer))))
      // The list is cut after unusable hits have been dropped, so they don't use up the count.
      // With a count of 3 and five hits, of which the first has no address, hits 2 to 4 are
      // returned.
      return hits.flatMap(hit => toSearchResult(...service.read(hit)) ?? []).slice(0, count)
    },
  }
}

const MAX_SNIPPET_LENGTH = 500

function toSearchResult(
  title: unknown,
  url: unknown,
  snippet: unknown,
  publishedAt: unknown,
): WebSearchResult | undefined {
  // A result without a web address can't be opened or cited, so it is left out; other schemes are
  // refused, too.
  if (typeof url !== 'string' || !/^https?:\/\//i.test(url)) return undefined
  return {
    title: htmlToText(title) || url,
    url,
    snippet: htmlToText(snippet).slice(0, MAX_SNIPPET_LENGTH),
    ...(typeof publishedAt === 'string' && publishedAt && { publishedAt }),
  }
}

/** Converts HTML to text: search providers mark the words that they have found, and escape the rest. */
function htmlToText(html: unknown): string {
  if (typeof html !== 'string') return ''
  // Only a "<" before the last ">" can begin a tag. Looking for the end of every "<" in a hostile text would
  // take minutes.
  const end = html.lastIndexOf('>') + 1
  // In `<b>tea</b> < 3`, `end` is just after `</b>`: the tags before it become spaces, and ` < 3`
  // is kept. Without any ">", `end` is 0 and the whole text is kept.
  const text = html.slice(0, end).replace(/<[^>]*>/g, ' ') + html.slice(end)
  // Entities are decoded after the tags are gone, so an escaped `&lt;b&gt;` stays visible as
  // `<b>`. Spaces are merged last, which also covers decoded non-breaking spaces.
  return decodeHTMLStrict(text).replace(/\s+/g, ' ').trim()
}
