import type { IncomingHttpHeaders } from 'node:http'
import { Refusal } from './refusal'

export type Call = {
  path: string
  /** The parts of the path that the route's pattern names with a colon. */
  params: Record<string, string>
  query: URLSearchParams
  headers: IncomingHttpHeaders
  /** Body of the request: parsed JSON or form fields. Handlers validate it with their schemas. */
  body: unknown
  /** Aborted when the client disconnects or the response is complete. */
  signal: AbortSignal
}

export type Reply =
  | { status?: number; headers?: Record<string, string>; json: unknown }
  | { status?: number; headers?: Record<string, string>; html: string }
  /** A stream of server-sent events: objects are sent as JSON, strings unchanged. */
  | { events: AsyncIterable<object | string> }

export type Handler = (call: Call) => Reply | Promise<Reply>

/** Request handlers by method and path pattern, such as `GET /v1/phrases/:id`. */
export type Routes = Record<string, Handler>

export type Match = { handler: Handler; params: Record<string, string> }

export function findRoute(routes: Routes, method: string, path: string): Match | null {
  const exact = routes[`${method} ${path}`]
  if (exact) return { handler: exact, params: {} }
  for (const [key, handler] of Object.entries(routes)) {
    const [routeMethod, pattern = ''] = key.split(' ')
    const params = routeMethod === method && pattern.includes(':') ? matchPath(pattern, path) : null
    if (params) return { handler, params }
  }
  return null
}

function matchPath(pattern: string, path: string): Record<string, string> | null {
  const wanted = pattern.split('/')
  const given = path.split('/')
  if (wanted.length !== given.length) return null
  const params: Record<string, string> = {}
  for (const [index, part] of wanted.entries()) {
    const value = given[index] ?? ''
    if (part.startsWith(':')) params[part.slice(1)] = decode(value)
    else if (part !== value) return null
  }
  return params
}

function decode(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    throw new Refusal(400, 'invalid_path', 'The address is not well formed.')
  }
}
