import { z } from 'zod'

/** Somebody's server that speaks the interface which all language models share. */
export type ModelServer = {
  /** What stands before `/chat/completions`. */
  url: string
  /** Without a name, the first model that can chat. */
  model?: string
  key?: string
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
  if (!NUV_MODEL_URL) return [{ url: USUAL_ADDRESS, ...wanted }]
  return [{ url: NUV_MODEL_URL.replace(/\/+$/, ''), ...wanted }, { url: USUAL_ADDRESS }]
}

export function askServer(
  { url, key }: ModelServer,
  path: string,
  { body, signal }: { body?: object; signal: AbortSignal },
): Promise<Response> {
  return fetch(url + path, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
    body: body && JSON.stringify(body),
    signal,
  })
}

/** These turn texts into numbers, or sound into text. */
const CANNOT_CHAT = /embed|rerank|minilm|\b(?:bge|e5|gte)\b|whisper|speech|tts/i

const listSchema = z.object({ data: z.array(z.object({ id: z.string() })) })

/** The name of the model to be used there; null when there is none, or no server. */
export async function findModel(server: ModelServer, signal: AbortSignal): Promise<string | null> {
  try {
    const response = await askServer(server, '/models', { signal })
    // Not every server has a list, but this one is there.
    if (server.model) return server.model
    const { data } = listSchema.parse(await response.json())
    return data.find(({ id }) => !CANNOT_CHAT.test(id))?.id ?? null
  } catch {
    return null
  }
}
