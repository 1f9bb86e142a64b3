// Tools that send requests over the network, each with a time limit.
import { z } from 'zod'
import { mt } from '../../base/language'
import { assertFetchableUrl } from '../web/public-address'
import type { AgentToolEnvironment } from './environment'
import { defineTool } from './tool'
import { withToolTimeout } from './tool-time'

/**
 * The input names in the schemas, such as `page_size`, are what the model sees. Each `execute`
 * maps them to the names that `toolApi` takes.
 */
export function webTools({ toolApi }: AgentToolEnvironment) {
  return {
    web_search: defineTool({
      description:
        "Search the web and return ranked title/url/snippet results (uses the user's own search API when configured in Nuvra, otherwise the Nuvra backend).",
      parameters: z.strictObject({ query: z.string(), count: z.number().min(1).max(10).optional() }),
      // Pass on the inner `signal`, not `call.signal`: the inner one also ends at the time limit,
      // while the outer one only tells of a cancelled call. With the outer one, a request could
      // run on after its timeout.
      execute: ({ query, count }, call) =>
        withToolTimeout('web_search', call.signal, signal => toolApi.webSearch({ query, count, signal })),
    }),
    web_fetch: defineTool({
      description:
        "Fetch a public http(s) page from the user's own computer and return its readable text as markdown (long pages are truncated; falls back to the Nuvra backend). Local-network addresses are refused.",
      parameters: z.strictObject({
        url: z.string(),
        headers: z.record(z.string(), z.string()).optional(),
      }),
      describe({ url, headers = {} }) {
        // Text that isn't a complete URL throws here, so the user gets no question about it.
        const address = new URL(url)
        // Throws for an address that would be refused anyway, before the user is asked.
        assertFetchableUrl(address)
        // Headers are listed in full with their values, because they leave the computer together
        // with the address.
        const sent = Object.entries(headers).map(([name, value]) => `${name}: ${value}`)
        // The question names only the host, while `details` shows the whole address as parsed,
        // with its path and query. `host` includes a port that isn't the default one, so port 8443
        // appears in the question and in the scope. With headers, the scope says that any content
        // may go along, since consent then covers more than visiting the host.
        return {
          question: mt('访问 {{host}} 吗？', { host: address.host }),
          about: mt('对方会收到这些内容。'),
          details: [address.href, ...sent].join('\n'),
          scope: sent.length > 0 ? mt('{{host}}，并附带任何内容', { host: address.host }) : address.host,
        }
      },
      async execute({ url, headers }, call) {
        // `protocol` includes the colon, hence "http:". The URL is parsed again because `execute`
        // gets the raw input, not the result of `describe`.
        if (!['http:', 'https:'].includes(new URL(url).protocol)) {
          throw new Error('web_fetch only supports http and https URLs')
        }
        return withToolTimeout('web_fetch', call.signal, signal => toolApi.webFetch({ url, headers, signal }))
      },
    }),
    notion_search: defineTool({
      description: 'Search the user-connected Notion workspace through the Nuvra backend.',
      parameters: z.strictObject({ query: z.string(), page_size: z.number().min(1).max(10).optional() }),
      execute: ({ query, page_size: pageSize }, call) =>
        withToolTimeout('notion_search', call.signal, signal =>
          toolApi.notionSearch({ query, pageSize, signal }),
        ),
    }),
    gmail_search: defineTool({
      description: 'Search the user-connected Gmail mailbox through the Nuvra backend.',
      parameters: z.strictObject({ query: z.string(), max_results: z.number().min(1).max(10).optional() }),
      execute: ({ query, max_results: maxResults }, call) =>
        withToolTimeout('gmail_search', call.signal, signal =>
          toolApi.gmailSearch({ query, maxResults, signal }),
        ),
    }),
    google_calendar_list: defineTool({
      description: 'List events from the user-connected primary Google Calendar through the Nuvra backend.',
      parameters: z.strictObject({
        time_min: z.string().optional(),
        time_max: z.string().optional(),
        max_results: z.number().min(1).max(20).optional(),
      }),
      // Empty times become `undefined`, so a model that fills in "" sets no bound. Unlike the
      // searches, this tool accepts up to 20 results.
      execute: (wanted, call) =>
        withToolTimeout('google_calendar_list', call.signal, signal =>
          toolApi.googleCalendarList({
            timeMin: wanted.time_min || undefined,
            timeMax: wanted.time_max || undefined,
            maxResults: wanted.max_results,
            signal,
          }),
        ),
    }),
  }
}
