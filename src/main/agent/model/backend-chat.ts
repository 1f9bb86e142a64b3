/*
 * Sends a conversation to the back end and turns its server-sent events into the parts of a model
 * answer. The request is made and the response checked before anything is returned, so a refusal
 * rejects the call. After that, bytes pass through readSseEvents to a StreamedAnswer, a new one
 * for each response, and a failure on this way becomes an error part.
 */
import type {
  LanguageModelV3CallOptions,
  LanguageModelV3StreamPart,
  LanguageModelV3StreamResult,
} from '@ai-sdk/provider'
import { createParser } from 'eventsource-parser'
import { z } from 'zod'
import type { AgentFetch } from './agent-fetch'
import { toAnswerStream } from './answer-stream'
import { buildChatCompletionsRequest } from './chat-request'
import { asModelFailure, modelFailure } from './model-failure'
import type { PromptVariables } from './prompt-variables'
import { StreamedAnswer } from './streamed-answer'

const MAX_ERROR_PAGE_LENGTH = 400

export async function streamBackendChat(
  agentFetch: AgentFetch,
  variables: PromptVariables,
  options: LanguageModelV3CallOptions,
): Promise<LanguageModelV3StreamResult> {
  const signal = options.abortSignal
  try {
    const response = await agentFetch('/v1/agent/chat/completions', {
      body: buildChatCompletionsRequest(options, variables),
      accept: 'sse',
      signal,
    })
    const parts = readAnswer(await openStream(response))
    return { stream: toAnswerStream(parts, asModelFailure, signal) }
  } catch (error) {
    // An abort wins over whatever error it caused, so callers see the abort reason and not a
    // network failure.
    signal?.throwIfAborted()
    throw asModelFailure(error)
  }
}

async function openStream(response: Response): Promise<ReadableStream<Uint8Array>> {
  if (!response.ok) throw await readRefusal(response)
  const contentType = response.headers.get('content-type')
  // A missing content type is let through; only one that names another format is refused.
  if (contentType && !contentType.toLowerCase().includes('text/event-stream')) {
    await response.body?.cancel()
    throw modelFailure(`Nuvra Agent 未返回 SSE 流（content-type: ${contentType}）`)
  }
  if (!response.body) throw modelFailure('Nuvra Agent 返回了空流')
  return response.body
}

/**
 * A field of the wrong type counts as missing, so {"error":{"code":5,"message":"later"}} still
 * yields its message.
 */
const word = z.string().optional().catch(undefined)
const refusalSchema = z
  .object({ error: z.object({ code: word, message: word }).catch({}) })
  .catch({ error: {} })

async function readRefusal(response: Response) {
  const status = `HTTP ${response.status}`
  const body = await response.text()
  try {
    const { error } = refusalSchema.parse(JSON.parse(body))
    return modelFailure(error.message ?? status, error.code)
  } catch {
    // Quote a body that isn't JSON: it comes from a proxy that has answered instead of the back end.
    return modelFailure(body ? `${status}: ${body.slice(0, MAX_ERROR_PAGE_LENGTH)}` : status)
  }
}

async function* readAnswer(body: ReadableStream<Uint8Array>): AsyncGenerator<LanguageModelV3StreamPart> {
  const answer = new StreamedAnswer()
  yield { type: 'stream-start', warnings: [] }
  for await (const data of readSseEvents(body)) {
    // Leaves the loop once the last parts are out, so events behind [DONE] are ignored.
    if (data === '[DONE]') return yield* answer.finish()
    yield* answer.take(data)
  }
  throw answer.brokenOff()
}

/** Returns the data of each server-sent event in a response. */
async function* readSseEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  const arrived: string[] = []
  const parser = createParser({ onEvent: event => arrived.push(event.data) })
  for await (const bytes of body) {
    // `stream: true` holds back a character that is split between chunks until its remaining bytes
    // arrive.
    parser.feed(decoder.decode(bytes, { stream: true }))
    // `splice(0)` empties the list as it hands the events over, so none is yielded twice.
    yield* arrived.splice(0)
  }
  // Completes the last event if the stream has ended without the blank line behind it.
  parser.feed(`${decoder.decode()}\n\n`)
  yield* arrived
}
