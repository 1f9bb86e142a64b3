import { timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { z } from 'zod'
import { type RuntimeRequest, runtimeRequests } from '#shared/runtime/requests'
import type { Commands } from './commands'
import { log, messageOf } from './diagnostics'
import { RuntimeFailure } from './failure'

/** Requests with a longer body are refused. Text to insert may be long, but not endless. */
const LONGEST_BODY = 16 * 1024 * 1024

export interface CommandServer {
  port: number
  close(): void
}

/** Serves the commands over HTTP, only on this computer and only to callers that have the token. */
export async function serveCommands(token: string, commands: Commands): Promise<CommandServer> {
  const server = createServer(async (request, response) => {
    try {
      if (!isAuthorised(request, token)) {
        throw new RuntimeFailure('unauthorized', 'The token is missing or wrong', {
          category: 'auth',
          status: 401,
        })
      }
      const { name, id } = findRequest(request)
      // Casts the request: TypeScript can't tell that schema and command of the same name fit together.
      const asked = runtimeRequests[name].asked.parse(await readBody(request)) as never
      const reply = await commands[name](asked, id)
      answer(response, 200, reply === undefined ? {} : reply)
    } catch (error) {
      const failure = asFailure(error)
      const { code, category, message, details } = failure
      answer(response, failure.status, { code, category, message, details })
    }
  })
  // Keeps idle connections open for long. A client could send a command at the moment when one is closed, and
  // the command would fail.
  server.keepAliveTimeout = 120_000
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  return { port: portOf(server), close: () => void server.close() }
}

function portOf(server: Server): number {
  return (server.address() as AddressInfo).port
}

function isAuthorised(request: IncomingMessage, token: string): boolean {
  const given = Buffer.from(request.headers.authorization ?? '')
  const wanted = Buffer.from(`Bearer ${token}`)
  return given.length === wanted.length && timingSafeEqual(given, wanted)
}

/** Returns the name of a request, with `:id` in place of the session id, and the session id, decoded. */
function findRequest({ method, url = '' }: IncomingMessage): { name: RuntimeRequest; id: string } {
  const [, id = '', rest] = /^\/sessions\/([^/]+)(\/.+)$/.exec(url) ?? []
  const name = `${method} ${rest ? `/sessions/:id${rest}` : url}`
  if (isRequest(name)) return { name, id: decodeURIComponent(id) }
  throw new RuntimeFailure('unknown_command', `There is no command ${name}`, { status: 404 })
}

function isRequest(name: string): name is RuntimeRequest {
  return Object.hasOwn(runtimeRequests, name)
}

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  let length = 0
  // Reads even a too long body to its end: a client that is still sending wouldn't read the refusal.
  for await (const chunk of request) {
    length += chunk.length
    if (length <= LONGEST_BODY) chunks.push(chunk)
  }
  if (length > LONGEST_BODY) {
    throw new RuntimeFailure('invalid_request', 'The request is too long', { status: 413 })
  }
  return length === 0 ? {} : JSON.parse(Buffer.concat(chunks).toString('utf8'))
}

function answer(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' })
  response.end(JSON.stringify(body))
}

function asFailure(error: unknown): RuntimeFailure {
  if (error instanceof RuntimeFailure) return error
  if (error instanceof z.ZodError) {
    return new RuntimeFailure('invalid_request', z.prettifyError(error), { status: 400 })
  }
  if (error instanceof SyntaxError || error instanceof URIError) {
    return new RuntimeFailure('invalid_request', 'The request is not readable', { status: 400 })
  }
  log('command failed', error)
  return new RuntimeFailure('internal_error', messageOf(error))
}
