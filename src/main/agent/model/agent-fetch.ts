import { type AuthorizedClient, NotSignedInError } from '../../backend/authorized-client'
import { parseBackendError } from '../../backend/backend-error'
import { currentDemoRevision, isDemoModeActive } from '../../base/demo-state'

export interface AgentRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Body of the request, which is sent as JSON. */
  body?: unknown
  accept?: 'json' | 'sse'
  headers?: Record<string, string>
  signal?: AbortSignal
}

/**
 * Sends a request to the back end in the name of the signed-in user. Throws `AgentAuthError` when the user
 * isn't signed in or the back end answers 401, and in demo mode. Other error responses are returned.
 */
export type AgentFetch = (path: string, request?: AgentRequest) => Promise<Response>

export class AgentAuthError extends Error {
  override readonly name = 'AgentAuthError'
  readonly code: string
  readonly httpStatus: number

  constructor(code: string, message: string, httpStatus: number) {
    super(message)
    this.code = code
    this.httpStatus = httpStatus
  }
}

/** Replaces the default time limit for streamed responses, which may take long: only the caller ends them. */
const never = new AbortController().signal

export function createAgentFetch(client: Pick<AuthorizedClient, 'request'>): AgentFetch {
  return async (path, { method, body, accept = 'json', headers, signal } = {}) => {
    const demoRevision = currentDemoRevision()
    const refuseDemoMode = () => {
      if (isDemoModeActive() || currentDemoRevision() !== demoRevision) {
        throw new AgentAuthError('demo_mode', 'Demo mode', 409)
      }
    }
    refuseDemoMode()
    const response = await client
      .request(path, {
        method: method ?? (body === undefined ? 'GET' : 'POST'),
        body,
        headers: { Accept: accept === 'sse' ? 'text/event-stream' : 'application/json', ...headers },
        signal: signal ?? (accept === 'sse' ? never : undefined),
      })
      .catch(error => {
        throw error instanceof NotSignedInError ? new AgentAuthError('unauthorized', '请先登录', 401) : error
      })
    refuseDemoMode()
    if (response.status !== 401) return response
    // Throw a 401 response: the client has already tried a new token, or the back end has ended the sign-in.
    const { code, message } = await parseBackendError(response)
    throw new AgentAuthError(code, message, 401)
  }
}
