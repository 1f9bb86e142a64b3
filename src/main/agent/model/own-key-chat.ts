import { setTimeout as delay } from 'node:timers/promises'
import { createOpenAICompatible } from '@ai-sdk/openai-compatible'
import {
  APICallError,
  type LanguageModelV3CallOptions,
  type LanguageModelV3StreamPart,
  type LanguageModelV3StreamResult,
} from '@ai-sdk/provider'
import { extractReasoningMiddleware, wrapLanguageModel } from 'ai'
import { isContextLengthError } from '#shared/agent/full-context'
import { toAnswerStream } from './answer-stream'
import { modelFailure } from './model-failure'
import {
  classifyByokError,
  errorMessageWithCause,
  extractProviderErrorMessage,
  redactSecrets,
} from './provider-errors'
import type { OwnKeyRoute } from './route'

const MAX_OUTPUT_TOKENS = 8_192
const PAUSE_BEFORE_RETRY_MS = 1_000
/** If the provider asks for a longer pause than this, the request fails and the user learns when to retry. */
const MAX_PAUSE_MS = 30_000

export async function streamByokChat(
  { baseUrl, model, apiKey, reasoningEffort, systemPrompt, fetch }: OwnKeyRoute,
  options: LanguageModelV3CallOptions,
): Promise<LanguageModelV3StreamResult> {
  const signal = options.abortSignal
  const endpoint = wrapLanguageModel({
    model: createOpenAICompatible({ name: 'byok', baseURL: baseUrl, apiKey, fetch }).chatModel(model),
    // Separate the reasoning, which many models that users run write into the answer in `<think>` tags.
    middleware: extractReasoningMiddleware({ tagName: 'think' }),
  })
  const messages = options.prompt.filter(({ role }) => role !== 'system')
  const ask: Ask = limit =>
    endpoint.doStream({
      ...options,
      prompt: systemPrompt ? [{ role: 'system', content: systemPrompt }, ...messages] : messages,
      providerOptions: {
        byok: { ...limit, ...(reasoningEffort !== 'off' && { reasoningEffort }) },
      },
    })
  const asFailure = (error: unknown) => {
    const { text, message } = describeFailure(error)
    const failure = modelFailure(redactSecrets(message, [apiKey]), classifyByokError(text))
    const pauseMs = wantedPause(error)
    if (pauseMs > MAX_PAUSE_MS) failure.retryAt = Date.now() + pauseMs
    return failure
  }
  try {
    const { stream } = await askPatiently(ask, signal)
    return { stream: toAnswerStream(onlyWhole(stream), asFailure, signal) }
  } catch (error) {
    signal?.throwIfAborted()
    throw asFailure(error)
  }
}

type Limit = { max_tokens?: number; max_completion_tokens?: number }
type Ask = (limit: Limit) => PromiseLike<LanguageModelV3StreamResult>

/**
 * Sends a request to the model. Repeats it once after a pause if the provider is busy, and with another limit
 * for the length of the answer if the provider refuses the first one.
 */
async function askPatiently(ask: Ask, signal?: AbortSignal): Promise<LanguageModelV3StreamResult> {
  let limit: Limit = { max_tokens: MAX_OUTPUT_TOKENS }
  let hasWaited = false
  for (;;) {
    try {
      return await ask(limit)
    } catch (error) {
      if (!APICallError.isInstance(error)) throw error
      const pauseMs = wantedPause(error)
      if (!error.isRetryable) {
        const other = otherLimit(limit, error.responseBody ?? '')
        if (!other) throw error
        limit = other
      } else if (hasWaited || pauseMs > MAX_PAUSE_MS) {
        throw error
      } else {
        hasWaited = true
        await delay(Math.max(PAUSE_BEFORE_RETRY_MS, pauseMs), undefined, { signal })
      }
    }
  }
}

/**
 * Returns the limit for the length of the answer in the next attempt. `null` when the error isn't about this
 * limit, or no other is left.
 */
function otherLimit(limit: Limit, complaint: string): Limit | null {
  // Use the newer name of the length limit if the error message contains it: some models accept no other.
  if (limit.max_tokens && complaint.includes('max_completion_tokens')) {
    return { max_completion_tokens: MAX_OUTPUT_TOKENS }
  }
  // Send no length limit if the model refuses it: it may write shorter answers, or have less room left.
  const isRefused = /max_(completion_)?tokens/.test(complaint) || isContextLengthError(complaint)
  return isRefused && Object.keys(limit).length > 0 ? {} : null
}

/** Returns the pause in milliseconds that the provider asks for, either as seconds or as a date. */
function wantedPause(error: unknown): number {
  const wanted = APICallError.isInstance(error) && error.responseHeaders?.['retry-after']
  if (!wanted) return 0
  const seconds = Number(wanted)
  return (Number.isNaN(seconds) ? Date.parse(wanted) - Date.now() : seconds * 1_000) || 0
}

/**
 * Holds back tool calls until the answer is complete, since no tool may run for an answer that breaks off.
 */
async function* onlyWhole(
  stream: ReadableStream<LanguageModelV3StreamPart>,
): AsyncGenerator<LanguageModelV3StreamPart> {
  const calls: LanguageModelV3StreamPart[] = []
  for await (const part of stream) {
    if (part.type === 'error') throw part.error
    if (part.type === 'finish') yield* calls
    if (part.type === 'tool-call') calls.push(part)
    else yield part
  }
}

/** Returns the provider's whole error as `text`, to classify it, and a shorter `message` for the user. */
function describeFailure(error: unknown): { text: string; message: string } {
  if (APICallError.isInstance(error) && error.statusCode && error.statusCode >= 400) {
    const body = error.responseBody || error.message
    return {
      text: `${error.statusCode} ${body}`,
      message: `${error.statusCode} ${extractProviderErrorMessage(body)}`,
    }
  }
  if (error instanceof Error) {
    const message = errorMessageWithCause(error)
    return { text: message, message }
  }
  const body = JSON.stringify({ error })
  return { text: body, message: extractProviderErrorMessage(body) }
}
