import { randomUUID } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { reportFailure } from '../failures'
import { isFromOutsidePage } from './access'
import { readBody } from './read-body'
import { Refusal } from './refusal'
import { type Call, findRoute, type Reply, type Routes } from './routes'

/**
 * Response header by which a client recognises that this back end answers on the port, and no other program.
 */
export const BACKEND_HEADER = 'x-nuv-backend'

/** Idle connections stay open this long: a new one takes time, since its owner has to be checked. */
const KEPT_OPEN_MS = 60_000

/** Runs before the handler of every request: it can delay the request, refuse it, or break the connection. */
export type Gatekeeper = (call: Call, hangUp: () => void) => Promise<void>

export function createHttpServer(routes: Routes, gatekeeper?: Gatekeeper): Server {
  return createServer({ keepAliveTimeout: KEPT_OPEN_MS }, async (request, response) => {
    response.setHeader(BACKEND_HEADER, 'local')
    response.setHeader('x-request-id', randomUUID())
    try {
      const reply = await answer(routes, request, response, gatekeeper)
      if (!response.destroyed) await send(reply, response)
    } catch (error) {
      if (response.destroyed) return
      if (!(error instanceof Refusal)) reportFailure('a request failed', error)
      if (response.headersSent) response.destroy()
      else await send(errorReply(error), response)
    }
  })
}

async function answer(
  routes: Routes,
  request: IncomingMessage,
  response: ServerResponse,
  gatekeeper?: Gatekeeper,
): Promise<Reply> {
  if (isFromOutsidePage(request)) throw new Refusal(403, 'foreign_page', 'Other sites have no access.')
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
  const route = findRoute(routes, request.method ?? 'GET', pathname)
  if (!route) throw new Refusal(404, 'not_found', 'There is nothing at this address.')

  const hangUp = new AbortController()
  response.on('close', () => hangUp.abort())
  const call: Call = {
    path: pathname,
    params: route.params,
    query: searchParams,
    headers: request.headers,
    body: await readBody(request),
    signal: hangUp.signal,
  }
  await gatekeeper?.(call, () => request.socket.destroy())
  return route.handler(call)
}

function errorReply(error: unknown): Reply {
  const refusal =
    error instanceof Refusal ? error : new Refusal(500, 'internal_error', 'The back end made a mistake.')
  return { status: refusal.status, json: refusal.body }
}

async function send(reply: Reply, response: ServerResponse): Promise<void> {
  if ('events' in reply) {
    response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' })
    for await (const event of reply.events) {
      response.write(`data: ${typeof event === 'string' ? event : JSON.stringify(event)}\n\n`)
    }
    response.end()
    return
  }
  const [type, body] = 'html' in reply ? ['text/html', reply.html] : ['application/json', toJson(reply.json)]
  response.writeHead(reply.status ?? 200, {
    'content-type': `${type}; charset=utf-8`,
    'content-length': Buffer.byteLength(body),
    ...reply.headers,
  })
  response.end(reply.status === 304 ? undefined : body)
}

const toJson = (value: unknown) => JSON.stringify(value ?? {})
