/*
 * Tests the tool API in two layers. The first tests give `createAgentToolApi` a fake `agentFetch`
 * and compare the body that is sent and the result that is read. The others wrap a fake API in
 * `withLocalWebFetch`, let the local fetch fail, and check whether the back end is asked and which
 * error the caller gets.
 */
import { expect, test, vi } from 'vitest'
import type { AgentFetch } from '../model/agent-fetch'
import type { AgentToolApi } from '../tools/environment'
import { withLocalWebFetch } from './local-first-fetch'
import { LocalWebToolError } from './local-web-tool-error'
import { createAgentToolApi } from './tool-api'

// Each row holds the tool's name, the call, the body that must be sent, the answer of the back end
// and the result. Requests and answers use snake case, results camel case. The rows also cover
// limits (25 becomes 10, or 20 for events; 2.7 becomes 2) and gaps: a missing or null text is read
// as an empty string.
test.each<[string, (api: AgentToolApi) => Promise<unknown>, object, object, object]>([
  [
    'web_search',
    api => api.webSearch({ query: 'tea', count: 25 }),
    { query: 'tea', count: 10 },
    { results: [{ title: 'T', url: 'u', published_at: '2026' }, { snippet: null }] },
    {
      query: 'tea',
      results: [
        { title: 'T', url: 'u', snippet: '', publishedAt: '2026' },
        { title: '', url: '', snippet: '' },
      ],
    },
  ],
  [
    'web_fetch',
    api => api.webFetch({ url: 'https://a.example', headers: { a: 'b' } }),
    { url: 'https://a.example', headers: { a: 'b' } },
    { status: 404, content_type: 'text/plain', body: 'x' },
    { status: 404, contentType: 'text/plain', body: 'x' },
  ],
  [
    'notion_search',
    api => api.notionSearch({ query: 'tea', pageSize: 2.7 }),
    { query: 'tea', page_size: 2 },
    { query: 'Tea', results: [{ id: '1', object: 'page', last_edited_time: 't' }] },
    { query: 'Tea', results: [{ id: '1', object: 'page', title: '', lastEditedTime: 't' }] },
  ],
  [
    'gmail_search',
    api => api.gmailSearch({ query: 'tea' }),
    { query: 'tea' },
    { messages: [{ id: '1', thread_id: '2', from: 'a' }] },
    { query: 'tea', messages: [{ id: '1', threadId: '2', from: 'a', subject: '', date: '', snippet: '' }] },
  ],
  [
    'google_calendar_list',
    api => api.googleCalendarList({ timeMin: 'a', timeMax: '', maxResults: 25 }),
    { time_min: 'a', max_results: 20 },
    { events: [{ id: '1', summary: 's', start: 'a', end: 'b', html_link: 'h' }] },
    { events: [{ id: '1', summary: 's', start: 'a', end: 'b', htmlLink: 'h' }] },
  ],
])('%s sends and reads the field names of the back end', async (name, ask, sent, answer, result) => {
  // `Response.json` answers with status 200, so the 404 expected for `web_fetch` can come only
  // from the body of the answer.
  const agentFetch = vi.fn<AgentFetch>(async () => Response.json(answer))
  await expect(ask(createAgentToolApi(agentFetch))).resolves.toEqual(result)
  const [path, request] = agentFetch.mock.lastCall!
  // `toEqual` ignores properties that are undefined, so a count or time that wasn't given needs no
  // entry in the expected body.
  expect([path, request?.body]).toEqual([`/v1/agent/tools/${name}`, sent])
})

// `gmail` has no label and gets its id instead. Its `configured: 'yes'` isn't a boolean and is
// read as false, and its unknown status is replaced by one derived from `connected`. `fax` isn't a
// known id and disappears.
test('only integrations and states that this version knows are listed', async () => {
  const integrations = [
    { id: 'gmail', connected: true, configured: 'yes', status: 'syncing' },
    { id: 'fax', label: 'Fax', connected: true },
    { id: 'notion', label: 'Notion', status: 'error', reason: 'expired' },
  ]
  const api = createAgentToolApi(async () => Response.json({ integrations }))
  await expect(api.listIntegrations()).resolves.toEqual([
    { id: 'gmail', label: 'gmail', configured: false, connected: true, status: 'connected' },
    {
      id: 'notion',
      label: 'Notion',
      configured: false,
      connected: false,
      status: 'error',
      reason: 'expired',
    },
  ])
})

/**
 * These objects are shared by the rows below, which compare by identity: the same page or error
 * has to come out, not a copy or a wrapper.
 */
const page = { status: 200, contentType: 'text/plain', body: 'from the back end' }
const dnsFailure = new LocalWebToolError('dns_failed', 'no such host')
const blocked = new LocalWebToolError('blocked_address', 'private')
const unsupported = new LocalWebToolError('unsupported_content', 'image/png')

// The boolean is the answer of the callback that decides whether the back end may be asked. Only
// the DNS failure together with true leads to the page; a refused address must not be fetched by a
// detour.
test.each<[string, Error, boolean, unknown]>([
  ['a host that is not found here', dnsFailure, true, page],
  ['a host that is not found here, with the own model', dnsFailure, false, dnsFailure],
  ['an address that may not be reached', blocked, true, blocked],
  ['a picture', unsupported, true, unsupported],
])(
  'the back end fetches a page only if it can’t be reached from this computer: %s',
  async (_case, failure, mayAskBackend, outcome) => {
    const webFetch = vi.fn(async () => page)
    const api = withLocalWebFetch(
      { webFetch } as unknown as AgentToolApi,
      { fetchPage: () => Promise.reject(failure) },
      async () => mayAskBackend,
    )
    // The catch turns a rejection into a value, so one assertion serves rows that end with a page
    // and rows that end with an error.
    await expect(api.webFetch({ url: 'https://a.example' }).catch(error => error)).resolves.toBe(outcome)
    expect(webFetch).toHaveBeenCalledTimes(outcome === page ? 1 : 0)
  },
)

test('if the back end fails, too, the error names both reasons, unless the caller has aborted the request', async () => {
  const caller = new AbortController()
  const refusal = new Error('too busy')
  // The third argument is left out here, and the back end is asked all the same.
  const api = withLocalWebFetch({ webFetch: () => Promise.reject(refusal) } as unknown as AgentToolApi, {
    fetchPage: () => Promise.reject(dnsFailure),
  })
  const request = { url: 'https://a.example', signal: caller.signal }
  await expect(api.webFetch(request)).rejects.toThrow(
    'web_fetch failed. Local: no such host. Nuvra backend: too busy',
  )
  // Both fakes ignore the signal and fail as before, so the abort alone makes the difference: the
  // local error comes out itself, without the reason of the back end.
  caller.abort()
  await expect(api.webFetch(request)).rejects.toBe(dnsFailure)
})
