import type { ModelMessage, ToolModelMessage, ToolResultPart } from 'ai'

/** Number of tokens that the model gets. The rest of a context of 128,000 tokens is left for its answer. */
const MAX_CONTEXT_TOKENS = 110_000
const MIN_RESULT_TOKENS = 500

/**
 * Shortens a long conversation for the model. First the oldest tool results are cut, then the oldest messages
 * are left out. The user's messages in the current turn and the newest tool results are never left out.
 */
export function fitContext(
  earlier: readonly ModelMessage[],
  current: readonly ModelMessage[],
  maxTokens = MAX_CONTEXT_TOKENS,
): ModelMessage[] {
  const messages = [...earlier, ...current]
  let excess = sizeOf(messages) - maxTokens
  if (excess <= 0) return messages

  const shortened = messages.map(message => (message.role === 'tool' ? shortenResults(message) : message))
  const newestAnswer = shortened.findLastIndex(({ role }) => role === 'assistant')
  const newest = newestAnswer < earlier.length ? shortened.length : newestAnswer
  let dropped: ModelMessage['role'] | undefined
  return shortened.filter((message, index) => {
    const isNeeded = index >= newest || (index >= earlier.length && message.role === 'user')
    // An answer is left out with its question, and a tool result with its call.
    const isLeftAlone =
      (dropped === 'user' && message.role === 'assistant') ||
      (dropped === 'assistant' && message.role === 'tool')
    const stays = isNeeded || (excess <= 0 && !isLeftAlone)
    if (!stays) excess -= tokensOf(message)
    dropped = stays ? undefined : message.role
    return stays
  })

  function shortenResults(message: ToolModelMessage): ToolModelMessage {
    return {
      ...message,
      content: message.content.map(part => (part.type === 'tool-result' ? shorten(part) : part)),
    }
  }

  function shorten(result: ToolResultPart): ToolResultPart {
    const { output } = result
    if (excess <= 0 || (output.type !== 'text' && output.type !== 'error-text')) return result
    const tokens = estimateTokens(output.value)
    const kept = Math.max(MIN_RESULT_TOKENS, tokens - excess)
    if (kept >= tokens) return result
    excess -= tokens - kept
    const start = output.value.slice(0, Math.floor((output.value.length * kept) / tokens))
    return {
      ...result,
      output: { ...output, value: `${start}\n[The rest was left out: the conversation is too long.]` },
    }
  }
}

/** Estimates the size of messages in tokens. */
export const sizeOf = (messages: readonly ModelMessage[]): number =>
  messages.reduce((sum, message) => sum + tokensOf(message), 0)

const tokensOf = (message: ModelMessage) => estimateTokens(JSON.stringify(message.content))

/**
 * Estimates one token for three Latin letters or for one character of any other script, which is rather too
 * many than too few.
 */
function estimateTokens(text: string): number {
  // Don't count wide characters one by one: a long Chinese text would block the main thread for a second.
  const wide = text.replace(/[\0-\u02ff]+/g, '').length
  return wide + Math.ceil((text.length - wide) / 3)
}
