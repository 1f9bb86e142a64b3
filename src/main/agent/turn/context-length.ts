import type { ModelMessage, ToolModelMessage, ToolResultPart } from 'ai'

/** What models of 128,000 tokens take in beside their answer. */
const MAX_CONTEXT_TOKENS = 110_000
const MIN_RESULT_TOKENS = 500

/**
 * What of a long conversation the model still gets. First the oldest tool results lose their ends, then whole messages
 * go, the oldest first. What the user says in the current turn stays, and so do the newest results.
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
    // An answer goes with its question, and a result with its call.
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

/** In tokens. */
export const sizeOf = (messages: readonly ModelMessage[]): number =>
  messages.reduce((sum, message) => sum + tokensOf(message), 0)

const tokensOf = (message: ModelMessage) => estimateTokens(JSON.stringify(message.content))

/** Rather too many than too few: three letters of a Western text, or one Chinese character. */
function estimateTokens(text: string): number {
  // Matching them one by one would hold the application up for a second where a long text is Chinese.
  const wide = text.replace(/[\0-\u02ff]+/g, '').length
  return wide + Math.ceil((text.length - wide) / 3)
}
