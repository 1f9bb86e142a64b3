import { APICallError } from '@ai-sdk/provider'
import type { ModelMessage } from 'ai'
import { isContextLengthError } from '#shared/agent/full-context'
import { Refusal } from '../http/refusal'
import { askServer, fetchFrom, type ModelServer } from './model-server'

export type Question = { instruction: string; messages: ModelMessage[] }

type ChatRequest = { messages: unknown[]; tools?: unknown }

/** Code of the refusal when a model can't call tools. The same request without tools works. */
export const CALLS_NO_TOOLS = 'model_calls_no_tools'

/**
 * How long to wait for the first word and between two words (`silenceMs`), and for the whole answer
 * (`totalMs`).
 */
export type Timeouts = {
  silenceMs: number
  totalMs: number
  /** Whether the model's thoughts count as words, so that `silenceMs` doesn't expire while it thinks. */
  waitsForThoughts?: boolean
}

/**
 * Options for the server: no thinking, since nobody reads the thoughts and they take longer than the answer;
 * and the number of tokens that the model has read, which shows whether it has read the whole text.
 */
const EXTRA_OPTIONS = { reasoning_effort: 'none', stream_options: { include_usage: true } }

const LOADING_MS = 60_000
/** A model that was used within this time is still loaded: servers unload an idle one after five minutes. */
const STAYS_LOADED_MS = 240_000

export const noModel = () =>
  new Refusal(422, 'polish_needs_language_model', 'This takes a language model, and there is none.')

/**
 * A language model that was found on a server. Error messages of the server are never passed on, since they
 * may contain the key.
 */
export class ChatModel {
  private usedAt = Number.NEGATIVE_INFINITY
  private refusesWishes = false
  /** Whether the server is still loading the model into memory. */
  isLoading = false

  constructor(
    readonly server: ModelServer,
    readonly name: string,
    /** Called when the server can't be reached or no longer has the model. */
    private readonly onUnreachable: () => void,
  ) {}

  /**
   * Yields the answer in pieces as they arrive, and empty pieces while the model thinks, if `patience` waits
   * for thoughts. Throws a refusal when the answer is incomplete.
   */
  async *answer(question: Question, patience: Timeouts, caller: AbortSignal): AsyncGenerator<string> {
    const { streamText } = await import('ai')
    const { createOpenAICompatible } = await import('@ai-sdk/openai-compatible')
    const { url: baseURL, key: apiKey } = this.server
    const end = new AbortController()
    const hangUp = () => end.abort()
    caller.addEventListener('abort', hangUp)
    if (caller.aborted) hangUp()
    const timers = [setTimeout(hangUp, patience.silenceMs), setTimeout(hangUp, patience.totalMs)]
    let hasBegun = false
    let ending: string | undefined
    try {
      const { fullStream } = streamText({
        model: createOpenAICompatible({
          name: 'model',
          baseURL,
          apiKey,
          fetch: this.fetchAsWished,
        }).chatModel(this.name),
        system: question.instruction,
        messages: question.messages,
        abortSignal: end.signal,
        maxRetries: 0,
        // Keeps the library from logging an error that `fullStream` delivers anyway.
        onError() {},
      })
      for await (const part of fullStream) {
        if (part.type === 'error') throw part.error
        if (part.type === 'finish') {
          ending = part.finishReason
          requireWholeReading(question, part.totalUsage.inputTokens)
        }
        const isThought = part.type === 'reasoning-delta' && patience.waitsForThoughts
        if (part.type !== 'text-delta' && !isThought) continue
        hasBegun = true
        timers[0]!.refresh()
        yield isThought ? '' : part.text
      }
      caller.throwIfAborted()
      if (end.signal.aborted) {
        // The server's computer may have been switched off: search for a model again.
        if (!hasBegun) this.onUnreachable()
        throw new Refusal(504, 'upstream_timeout', 'The language model is too slow.')
      }
      if (ending !== 'stop') throw brokenOff(ending)
      this.usedAt = performance.now()
    } catch (error) {
      throw caller.aborted || error instanceof Refusal ? error : this.explain(error)
    } finally {
      // End the request also when the caller has only stopped reading, so that the model stops writing.
      hangUp()
      caller.removeEventListener('abort', hangUp)
      for (const timer of timers) clearTimeout(timer)
    }
  }

  /** Forwards a request in the common chat format and returns the server's response, whose body streams. */
  async relay(request: ChatRequest, caller: AbortSignal): Promise<Response> {
    const body = { ...request, model: this.name }
    const response = await askServer(this.server, '/chat/completions', { body, signal: caller }).catch(
      error => {
        throw caller.aborted ? error : this.missing()
      },
    )
    if (response.ok && response.body) return response
    const complaint = await response.text()
    if (response.status !== 429 && isContextLengthError(complaint))
      throw new Refusal(413, 'context_full', 'The conversation is too long for the language model.')
    if (request.tools && /tool/i.test(complaint))
      throw new Refusal(422, CALLS_NO_TOOLS, 'The model can only talk.')
    throw this.refusalOf(response.status)
  }

  /** Makes the server load the model, which can take longer than a user would wait for an answer. */
  async wake(): Promise<void> {
    if (performance.now() - this.usedAt < STAYS_LOADED_MS) return
    this.usedAt = performance.now()
    this.isLoading = true
    try {
      const request = { messages: [{ role: 'user', content: 'Hi' }], max_tokens: 1 }
      const response = await this.relay(request, AbortSignal.timeout(LOADING_MS))
      await response.text()
    } finally {
      this.isLoading = false
    }
  }

  /**
   * Sends a request with `EXTRA_OPTIONS`. Servers that don't know these options may refuse the whole request: then
   * it is repeated without them and, if that works, later requests leave them out.
   */
  private readonly fetchAsWished: typeof fetch = async (address, init) => {
    const ask = fetchFrom(this.server)
    if (this.refusesWishes) return ask(address, init)
    const body = JSON.stringify({ ...JSON.parse(String(init?.body)), ...EXTRA_OPTIONS })
    const response = await ask(address, { ...init, body })
    if (response.status !== 400 && response.status !== 422) return response
    await response.body?.cancel()
    const plain = await ask(address, init)
    this.refusesWishes = plain.ok
    return plain
  }

  private explain(error: unknown): Refusal {
    if (!APICallError.isInstance(error)) return brokenOff()
    return error.statusCode ? this.refusalOf(error.statusCode) : this.missing()
  }

  private missing(): Refusal {
    this.onUnreachable()
    return noModel()
  }

  private refusalOf(status: number): Refusal {
    // The server may have another model by now: search again.
    if (status === 404) return this.missing()
    if (status === 401 || status === 403) {
      return new Refusal(502, 'model_access_refused', 'The language model refuses the key.')
    }
    if (status === 429) {
      return new Refusal(429, 'polish_rate_limited', 'The language model is asked too often.')
    }
    return new Refusal(502, 'upstream_error', `The language model answers with status ${status}.`)
  }
}

/**
 * Matches the longest text that a single token can stand for: a word, or three Chinese or Japanese
 * characters.
 */
const TOKEN = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{1,3}|[\p{L}\p{N}]+/gu

/** Shorter texts aren't checked by `requireWholeReading`: every server reads them completely. */
const LEAST_ROOM_TOKENS = 2_000

/**
 * Throws when the model has read fewer tokens than the text must have. Some servers cut a text that is too
 * long without reporting it.
 */
function requireWholeReading({ messages }: Question, readTokens = 0): void {
  const text = messages.map(({ content }) => content).join('\n')
  const needed = text.match(TOKEN)?.length ?? 0
  if (readTokens === 0 || needed < LEAST_ROOM_TOKENS || readTokens >= needed) return
  throw new Refusal(422, 'polish_output_truncated', 'The text is too long for the language model.')
}

function brokenOff(ending?: string): Refusal {
  if (ending === 'length') return new Refusal(502, 'polish_output_truncated', 'The answer became too long.')
  if (ending === 'content-filter') return new Refusal(422, 'content_filtered', 'The model declines the text.')
  return new Refusal(502, 'polish_stream_incomplete', 'The language model broke off.')
}
