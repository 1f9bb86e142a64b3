export interface AgentRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Sent as JSON. */
  body?: unknown
  accept?: 'json' | 'sse'
  headers?: Record<string, string>
  signal?: AbortSignal
}

/** Asks the back end in the name of the signed-in user; error answers come back as answers. */
export type AgentFetch = (path: string, request?: AgentRequest) => Promise<Response>
