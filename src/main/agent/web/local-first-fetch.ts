import type { AgentToolApi } from '../tools/environment'
import type { LocalWebFetch } from './local-fetch'
import { LocalWebToolError } from './local-web-tool-error'

/** Errors after which the back end isn't asked either, because the page must not or can't be read at all. */
const REFUSALS = ['blocked_address', 'bad_url', 'unsupported_content']

/**
 * Fetches pages from this computer. If that fails, the back end tries, except after one of the `REFUSALS` or
 * when `mayAskBackend` resolves to false.
 */
export function withLocalWebFetch(
  toolApi: AgentToolApi,
  localFetch: LocalWebFetch,
  mayAskBackend: () => Promise<boolean> = async () => true,
): AgentToolApi {
  return {
    ...toolApi,
    async webFetch(request) {
      try {
        return await localFetch.fetchPage(request)
      } catch (local) {
        const isRefusal = local instanceof LocalWebToolError && REFUSALS.includes(local.code)
        if (request.signal?.aborted || isRefusal || !(await mayAskBackend())) throw local
        return toolApi.webFetch(request).catch(backend => {
          if (request.signal?.aborted) throw backend
          const reasons = `Local: ${messageOf(local)}. Nuvra backend: ${messageOf(backend)}`
          throw new Error(`web_fetch failed. ${reasons}`)
        })
      }
    },
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
