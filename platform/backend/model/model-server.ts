import { z } from 'zod'
import { connectToOwnService } from '../../loopback/connect'

/** A server of language models with the chat interface that most of them share. */
export type ModelServer = {
  /** Base address, to which paths such as `/chat/completions` are appended. */
  url: string
  /** Name of the model. Without it, the first one that can chat is used. */
  model?: string
  key?: string
  /** Whether this is only the usual address, not one that the user has set. */
  isGuess?: boolean
}

/** Address at which a model server on the same computer listens by default. */
const USUAL_ADDRESS = 'http://127.0.0.1:11434/v1'

/** The servers on which the user may have a model, the preferred one first. */
export function modelServersOf({
  NUV_MODEL_URL,
  NUV_MODEL,
  NUV_MODEL_KEY,
}: NodeJS.ProcessEnv): ModelServer[] {
  const wanted = { model: NUV_MODEL || undefined, key: NUV_MODEL_KEY || undefined }
  const usual = { url: USUAL_ADDRESS, isGuess: true }
  if (!NUV_MODEL_URL) return [{ ...usual, ...wanted }]
  return [{ url: NUV_MODEL_URL.replace(/\/+$/, ''), ...wanted }, usual]
}

/**
 * Creates a dispatcher that connects only to programs of this user or of the system. Another user of the
 * computer could have taken the port, and would read everything that is said.
 */
async function toOwnServices(): Promise<object> {
  const { Agent } = await import('undici')
  return new Agent({
    connect({ port }, connected) {
      connectToOwnService(Number(port)).then(
        socket => connected(null, socket),
        error => connected(error, null),
      )
    },
  })
}
let ownServices: Promise<object> | null = null

export function fetchFrom({ isGuess }: ModelServer): typeof fetch {
  if (!isGuess) return fetch
  return async (address, init) => {
    ownServices ??= toOwnServices()
    const options: object = { ...init, dispatcher: await ownServices }
    return fetch(address, options)
  }
}

export function askServer(
  server: ModelServer,
  path: string,
  { body, signal }: { body?: object; signal: AbortSignal },
): Promise<Response> {
  const { url, key } = server
  return fetchFrom(server)(url + path, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
    body: body && JSON.stringify(body),
    signal,
  })
}

/** Matches the names of models that turn text into numbers, or convert between sound and text. */
const CANNOT_CHAT = /embed|rerank|minilm|paraphrase|\b(?:bge|e5|gte)\b|whisper|speech|tts/i

const listSchema = z.object({ data: z.array(z.object({ id: z.string() })) })

/** Returns the name of the model to use on a server; `null` when it has none or can't be reached. */
export async function findModel(server: ModelServer, signal: AbortSignal): Promise<string | null> {
  try {
    // Try a plain connection to the usual address first: most computers have no model server there.
    if (server.isGuess) (await connectToOwnService(Number(new URL(server.url).port))).destroy()
    const response = await askServer(server, '/models', { signal })
    // If the user has named a model, any response is enough: not every server has a list of models.
    if (server.model) return server.model
    // The server refuses the key. Report a model anyway, so that the next request fails for this reason and
    // not for a missing model.
    if (server.key && response.status === 401) return ''
    const { data } = listSchema.parse(await response.json())
    return data.find(({ id }) => !CANNOT_CHAT.test(id))?.id ?? null
  } catch {
    return null
  }
}
