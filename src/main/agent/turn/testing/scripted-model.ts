/*
 * Stands in for a language model in tests by turning a short description of an answer into the
 * stream parts that the AI SDK expects. A request first awaits the scripted answer, then the
 * generator lays out all its parts, and these are replayed as a stream.
 */
import type { LanguageModelV3, LanguageModelV3Prompt, LanguageModelV3StreamPart } from '@ai-sdk/provider'
import { simulateReadableStream } from 'ai'

export interface ScriptedAnswer {
  reasoning?: string
  text?: string
  /** Name and input of each tool call. */
  calls?: [name: string, input: object][]
  /** The answer was cut off at the length limit. */
  isCutOff?: boolean
}

/** A fake model that answers each request with the result of the function, or fails with its error. */
export function scriptedModel(
  answer: (prompt: LanguageModelV3Prompt, signal: AbortSignal) => ScriptedAnswer | Promise<ScriptedAnswer>,
): LanguageModelV3 {
  // Counts across all requests to this model, so tool call ids don't repeat between rounds.
  let callCount = 0
  return {
    specificationVersion: 'v3',
    provider: 'script',
    modelId: 'script',
    supportedUrls: {},
    async doStream({ prompt, abortSignal }) {
      // Awaited before a stream exists, so an error of the script rejects the request itself.
      const chunks = [...parts(await answer(prompt, abortSignal!))]
      return { stream: simulateReadableStream({ chunks, initialDelayInMs: null, chunkDelayInMs: null }) }
    },
    async doGenerate() {
      throw new Error('Only streams')
    },
  }

  function* parts({
    reasoning,
    text,
    calls = [],
    isCutOff,
  }: ScriptedAnswer): Generator<LanguageModelV3StreamPart> {
    yield { type: 'stream-start', warnings: [] }
    // Empty text is skipped like missing text; `{}` yields only the start and finish parts.
    if (reasoning) {
      yield { type: 'reasoning-start', id: 'r' }
      yield { type: 'reasoning-delta', id: 'r', delta: reasoning }
      yield { type: 'reasoning-end', id: 'r' }
    }
    if (text) {
      yield { type: 'text-start', id: 't' }
      yield { type: 'text-delta', id: 't', delta: text }
      yield { type: 'text-end', id: 't' }
    }
    for (const [toolName, input] of calls) {
      yield { type: 'tool-call', toolCallId: `call-${++callCount}`, toolName, input: JSON.stringify(input) }
    }
    // The cut-off wins over tool calls: an answer with both finishes with 'length'.
    const unified = isCutOff ? 'length' : calls.length > 0 ? 'tool-calls' : 'stop'
    const none = { total: 0, noCache: 0, cacheRead: 0, cacheWrite: 0 }
    yield {
      type: 'finish',
      finishReason: { unified, raw: unified },
      usage: { inputTokens: none, outputTokens: { total: 0, text: 0, reasoning: 0 } },
    }
  }
}
