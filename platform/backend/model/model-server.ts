import { z } from 'zod'
import { connectToOwnService } from '../../loopback/connect'

/** Somebody's server that speaks the interface which all language models share. */
export type ModelServer = {
  /** What stands before `/chat/completions`. */
  url: string
  /** Without a name, the first model that can chat. */
  model?: string
  key?: string
  /** Nobody has named it. */
  isGuess?: boolean
}

/** Where such servers listen on one's own machine, unless they are told otherwise. */
const USUAL_ADDRESS = 'http://127.0.0.1:11434/v1'

/** Those that the user may have, the preferred one first. */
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

/** Another user of this computer may have taken the port: they would get to read all that is said. */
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

/** These turn texts into numbers, or sound into text. */
const CANNOT_CHAT = /embed|rerank|minilm|paraphrase|\b(?:bge|e5|gte)\b|whisper|speech|tts/i

const listSchema = z.object({ data: z.array(z.object({ id: z.string() })) })

/** The name of the model to be used there; null when there is none, or no server. */
export async function findModel(server: ModelServer, signal: AbortSignal): Promise<string | null> {
  try {
    // Most computers have none, and find that out at once.
    if (server.isGuess) (await connectToOwnService(Number(new URL(server.url).port))).destroy()
    const response = await askServer(server, '/models', { signal })
    // Not every server has a list, but this one is there.
    if (server.model) return server.model
    // Whoever asks it something hears that it refuses the key, and not that there is no model.
    if (server.key && response.status === 401) return ''
    const { data } = listSchema.parse(await response.json())
    return data.find(({ id }) => !CANNOT_CHAT.test(id))?.id ?? null
  } catch {
    return null
  }
}
