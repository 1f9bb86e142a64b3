import type { LanguageModelV3StreamPart } from '@ai-sdk/provider'

type AnswerParts = AsyncGenerator<LanguageModelV3StreamPart, void>

/**
 * Turns the parts of an answer into a stream. An answer that breaks off ends with an error part, unless the
 * caller has aborted the request.
 */
export function toAnswerStream(
  parts: AnswerParts,
  asFailure: (error: unknown) => Error,
  signal?: AbortSignal,
): ReadableStream<LanguageModelV3StreamPart> {
  const answer = tellFailure(parts, asFailure, signal)
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await answer.next()
      if (done) controller.close()
      else controller.enqueue(value)
    },
    cancel: () => void answer.return(),
  })
}

async function* tellFailure(
  parts: AnswerParts,
  asFailure: (error: unknown) => Error,
  signal?: AbortSignal,
): AnswerParts {
  try {
    yield* parts
  } catch (error) {
    signal?.throwIfAborted()
    yield { type: 'error', error: asFailure(error) }
  }
}
