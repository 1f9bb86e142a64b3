import { expect, test, vi } from 'vitest'
import type { OwnSearchProvider } from '#shared/settings/vocabulary'
import type { AgentToolApi } from '../tools/environment'
import { searchWithProvider, testSearchKey, withOwnSearchProvider } from './own-search'

const apiKey = 'my-secret-key'
const answering = (answer: unknown, status = 200) =>
  vi.fn<typeof fetch>(async () =>
    typeof answer === 'string' ? new Response(answer, { status }) : Response.json(answer, { status }),
  )

const hit = { title: '<b>Tea</b> &amp; more', url: 'https://tea.example/' }
const result = { title: 'Tea & more', url: 'https://tea.example/', snippet: 'How to brew' }

test.each<[OwnSearchProvider, string, object, object, object, object]>([
  [
    'tavily',
    'https://api.tavily.com/search',
    { Authorization: `Bearer ${apiKey}` },
    { query: 'tea & co', max_results: 5, search_depth: 'basic' },
    { results: [{ ...hit, content: 'How to\n brew', published_date: '2026' }] },
    { ...result, publishedAt: '2026' },
  ],
  [
    'brave',
    'https://api.search.brave.com/res/v1/web/search?q=tea%20%26%20co&count=5',
    { 'X-Subscription-Token': apiKey },
    {},
    { web: { results: [{ ...hit, description: 'How to brew', age: '2 days' }] } },
    { ...result, publishedAt: '2 days' },
  ],
  [
    'exa',
    'https://api.exa.ai/search',
    { 'x-api-key': apiKey },
    { query: 'tea & co', numResults: 5, type: 'auto', contents: { highlights: true } },
    { results: [{ ...hit, highlights: ['How to', 'brew'], text: 'Other' }] },
    { ...result, snippet: 'How to … brew' },
  ],
])('%s searches with the key of the user', async (provider, address, headers, body, answer, found) => {
  const fetchImpl = answering(answer)
  const search = { provider, apiKey, query: ' tea & co ', fetchImpl }
  await expect(searchWithProvider(search)).resolves.toEqual({
    query: 'tea & co',
    results: [found],
    source: provider,
  })
  const [asked, options] = fetchImpl.mock.lastCall!
  expect(asked).toBe(address)
  expect(options?.headers).toMatchObject(headers)
  expect(JSON.parse((options?.body as string) ?? '{}')).toEqual(body)
})

test('only web addresses are results, and no more than were asked for', async () => {
  const results = [
    { url: 'ftp://a' },
    null,
    { url: 'https://1' },
    { url: 'HTTPS://2', title: ' ' },
    { url: 'https://3' },
  ]
  const search = { provider: 'exa' as const, apiKey, query: 'x', count: 2, fetchImpl: answering({ results }) }
  const { results: found } = await searchWithProvider(search)
  expect(found.map(({ title }) => title)).toEqual(['https://1', 'HTTPS://2'])
})

test.each<[string, typeof fetch, string]>([
  [
    'a wrong key',
    answering({ error: `Bad key ${apiKey}` }, 401),
    'Tavily returned HTTP 401 (unauthorized): Bad key [redacted]. The search API key looks invalid; the user can fix it in Settings → Nuvra Agent.',
  ],
  ['a failing service', answering('Oops', 500), 'Tavily returned HTTP 500 (server_error): Oops.'],
  ['a login page', answering('<html>'), 'Tavily returned a non-JSON response'],
  [
    'no network',
    vi.fn().mockRejectedValue(new TypeError('fetch failed', { cause: new Error(`no way for ${apiKey}`) })),
    'Tavily request failed: fetch failed (no way for [redacted])',
  ],
])('%s is reported to the model without the key', async (_case, fetchImpl, message) => {
  const search = searchWithProvider({ provider: 'tavily', apiKey, query: 'x', fetchImpl })
  await expect(search).rejects.toMatchObject({ name: 'WebSearchProviderError', provider: 'tavily', message })
})

test('the back end searches only while the user has no search of their own', async () => {
  const webSearch = vi.fn(async () => ({ query: 'x', results: [] }))
  const findCredentials = vi.fn().mockResolvedValue(null)
  const api = withOwnSearchProvider({ webSearch } as unknown as AgentToolApi, findCredentials, answering({}))
  await expect(api.webSearch({ query: 'x' })).resolves.not.toHaveProperty('source')
  findCredentials.mockResolvedValue({ provider: 'brave', apiKey })
  await expect(api.webSearch({ query: 'x' })).resolves.toMatchObject({ source: 'brave' })
  expect(webSearch).toHaveBeenCalledTimes(1)
})

test.each<[string, typeof fetch, object]>([
  ['a good key', answering({ results: [] }), { ok: true, latencyMs: 40, resultCount: 0 }],
  [
    'a wrong key',
    answering({ detail: `Unknown ${apiKey}` }, 403),
    { ok: false, reason: 'forbidden', status: 403, detail: 'Unknown [redacted]' },
  ],
  [
    'a login page',
    answering('<html>'),
    { ok: false, reason: 'invalid_response', status: 200, detail: '<html>' },
  ],
  [
    'no network',
    vi.fn().mockRejectedValue(new TypeError('fetch failed')),
    { ok: false, reason: 'network', detail: 'fetch failed' },
  ],
])('the connection test of the search provider reports %s', async (_case, fetchImpl, reply) => {
  const now = vi.fn().mockReturnValueOnce(100).mockReturnValueOnce(140)
  await expect(testSearchKey({ provider: 'tavily', apiKey }, fetchImpl, now)).resolves.toEqual(reply)
})
