// Web search with a provider that the user reaches with their own key.
import type { AgentSearchProbeResult } from '#shared/agent/model'
import { SEARCH_SERVICES } from '#shared/agent/search-services'
import type { OwnSearchProvider } from '#shared/settings/vocabulary'
import {
  classifyNetworkFailure,
  classifyProviderHttpError,
  errorMessageWithCause,
  extractProviderErrorMessage,
  probeFailure,
  redactSecrets,
} from '../model/provider-errors'
import type { SearchCredentials } from '../settings/model-config-store'
import type { AgentToolApi } from '../tools/environment'
import { buildSearchRequest, type SearchRequest } from './search-request'
import { withinTimeLimit } from './within-time-limit'

/**
 * The limit covers the headers and the body together, because `send` reads the whole body before
 * its work ends.
 */
const SEARCH_TIMEOUT_MS = 15_000
const DEFAULT_SEARCH_COUNT = 5
const MAX_SEARCH_COUNT = 10
const MAX_DETAIL_LENGTH = 300

/**
 * The message begins with the label of the service, so the code that throws it passes only the
 * rest, such as `request failed: …`.
 */
export class WebSearchProviderError extends Error {
  override readonly name = 'WebSearchProviderError'
  readonly provider: OwnSearchProvider
  /** HTTP status; `undefined` when the request failed or timed out. */
  readonly status: number | undefined

  constructor(provider: OwnSearchProvider, message: string, status?: number) {
    super(`${SEARCH_SERVICES[provider].label} ${message}`)
    this.provider = provider
    this.status = status
  }
}

/**
 * Searches with the user's own provider, or at the back end if there are no credentials for one. The
 * credentials are read again for each search.
 */
export function withOwnSearchProvider(
  toolApi: AgentToolApi,
  findCredentials: () => Promise<SearchCredentials | null>,
  fetchImpl: typeof fetch,
): AgentToolApi {
  // The spread comes first and keeps the other tools as they are; only `webSearch` is replaced.
  return {
    ...toolApi,
    async webSearch(request) {
      const credentials = await findCredentials()
      // Without credentials the request is passed on unchanged, so its `count` isn't limited here
      // but left to `toolApi`.
      return credentials
        ? searchWithProvider({ ...credentials, ...request, fetchImpl })
        : toolApi.webSearch(request)
    },
  }
}

interface OwnSearch extends SearchCredentials {
  query: string
  count?: number
  signal?: AbortSignal
  fetchImpl: typeof fetch
}

export async function searchWithProvider({
  provider,
  apiKey,
  query: writtenQuery,
  count = DEFAULT_SEARCH_COUNT,
  signal,
  fetchImpl,
}: OwnSearch) {
  const query = writtenQuery.trim()
  if (!query) throw new Error('web_search requires a query')
  // Rounds down and keeps the number between 1 and 10: 2.7 becomes 2, 25 becomes 10 and 0 becomes
  // 1.
  const wanted = Math.max(1, Math.min(Math.floor(count), MAX_SEARCH_COUNT))
  const request = buildSearchRequest({ provider, apiKey }, query, wanted)
  const { ok, status, body } = await send(request, fetchImpl, signal).catch(error => {
    // An abort by the caller is passed on with its own reason, so that it isn't reported as a
    // failure of the provider. Everything else, including a timeout, becomes a
    // `WebSearchProviderError` without a status.
    signal?.throwIfAborted()
    const message = redactSecrets(errorMessageWithCause(error), [apiKey])
    throw new WebSearchProviderError(provider, `request failed: ${message}`)
  })
  if (!ok) {
    const reason = classifyProviderHttpError(status, body)
    // The key is removed before the text is cut. In the other order, a key that crosses the 300th
    // character would lose its end and no longer equal the one to remove.
    const detail = redactSecrets(extractProviderErrorMessage(body), [apiKey]).slice(0, MAX_DETAIL_LENGTH)
    const hint = ['unauthorized', 'forbidden'].includes(reason)
      ? ' The search API key looks invalid; the user can fix it in Settings → Nuvra Agent.'
      : ''
    throw new WebSearchProviderError(
      provider,
      `returned HTTP ${status} (${reason}): ${detail}.${hint}`,
      status,
    )
  }
  // Only text that isn't JSON leads to the error below. JSON of an unexpected shape gives an empty
  // list of results.
  try {
    return { query, results: request.readResults(body), source: provider }
  } catch {
    throw new WebSearchProviderError(provider, 'returned a non-JSON response', status)
  }
}

/** Tests whether the search provider accepts the key. */
export async function testSearchKey(
  credentials: SearchCredentials,
  fetchImpl: typeof fetch,
  now = Date.now,
): Promise<AgentSearchProbeResult> {
  const secrets = [credentials.apiKey]
  // The test is a real search for one result. A failed connection, an HTTP error and an unreadable
  // answer are returned as failed probes, not thrown.
  const request = buildSearchRequest(credentials, 'Nuv voice input', 1)
  const startedAt = now()
  let answer: SearchAnswer
  try {
    answer = await send(request, fetchImpl)
  } catch (error) {
    return probeFailure(classifyNetworkFailure(error), { detail: errorMessageWithCause(error), secrets })
  }
  const { ok, status, body } = answer
  if (!ok) {
    const detail = extractProviderErrorMessage(body)
    return probeFailure(classifyProviderHttpError(status, body), { status, detail, secrets })
  }
  try {
    const resultCount = request.readResults(body).length
    // The system clock can be set back during the request, which would make the difference
    // negative.
    return { ok: true, latencyMs: Math.max(0, now() - startedAt), resultCount }
  } catch {
    return probeFailure('invalid_response', { status, detail: body, secrets })
  }
}

interface SearchAnswer {
  ok: boolean
  status: number
  body: string
}

function send(
  { address, options }: SearchRequest,
  fetchImpl: typeof fetch,
  signal?: AbortSignal,
): Promise<SearchAnswer> {
  return withinTimeLimit(SEARCH_TIMEOUT_MS, signal, async end => {
    const response = await fetchImpl(address, { ...options, signal: end })
    const { ok, status } = response
    // If the body breaks off, the status is still returned, so that an HTTP error can be
    // classified by it.
    const body = await response.text().catch(() => '')
    // The catch above also swallows an abort or a timeout while the body is read. Without this
    // check, the interrupted request would pass for an answer with an empty body.
    end.throwIfAborted()
    return { ok, status, body }
  })
}
