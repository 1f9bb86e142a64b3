import { type LanguageModel, type ModelMessage, streamText, type ToolSet } from 'ai'
import type { AgentTool } from '../tools/tool'
import { fitContext } from './context-length'
import { runToolCalls } from './tool-calls'
import type { AgentSource, AgentTurnCallbacks } from './turn'

export interface Agent {
  source: AgentSource
  model: LanguageModel
  tools: readonly AgentTool[]
  callbacks: AgentTurnCallbacks
}

export interface AgentTask {
  /** What was said before, oldest first. */
  earlier?: readonly ModelMessage[]
  prompt: string
  /** What the user adds while the agent works on it; the agent takes it out. */
  steering?: string[]
}

/**
 * Asks the model and runs the tools that it calls for, until it only answers. Null when it said nothing at all.
 * The loop is our own and not that of the package, so that no tool is left running when it ends, and an addition that
 * comes during the last answer is still heard.
 */
export async function runAgent(
  agent: Agent,
  { earlier = [], prompt, steering = [] }: AgentTask,
  signal: AbortSignal,
): Promise<string | null> {
  const messages = [userMessage(prompt)]
  for (;;) {
    const { text, toolCalls, response, isCutOff } = await askModel(
      agent,
      fitContext(earlier, messages),
      signal,
    )
    if (toolCalls.length === 0 && steering.length === 0) {
      // A model may use up its answer for its thoughts.
      return response && (text || !isCutOff) ? text : null
    }
    agent.callbacks.onToolRoundComplete?.(agent.source)
    if (response) messages.push(response)
    if (toolCalls.length > 0) messages.push(await runToolCalls(agent, toolCalls, signal))
    messages.push(...steering.splice(0).map(userMessage))
  }
}

async function askModel(
  { model, tools, callbacks, source }: Agent,
  messages: ModelMessage[],
  signal: AbortSignal,
) {
  signal.throwIfAborted()
  const answer = streamText({
    model,
    messages,
    tools: Object.fromEntries(tools.map(offer)),
    abortSignal: signal,
    maxRetries: 0,
    // It comes with the stream, too.
    onError() {},
  })
  const isHeard = source.depth === 0
  for await (const part of answer.fullStream) {
    if (part.type === 'error') throw part.error
    if (isHeard && part.type === 'text-delta') callbacks.onTextDelta?.(part.text, source)
    if (isHeard && part.type === 'reasoning-delta') callbacks.onReasoningDelta?.(part.text, source)
  }
  signal.throwIfAborted()
  const { messages: responses } = await answer.response
  return {
    text: await answer.text,
    toolCalls: await answer.toolCalls,
    isCutOff: (await answer.finishReason) === 'length',
    // Calls that don't fit their tool are answered already; they are with all others once the tools have run.
    response: responses.find(({ role }) => role === 'assistant'),
  }
}

const offer = ({ name, description, parameters }: AgentTool): [string, ToolSet[string]] => [
  name,
  { description, inputSchema: parameters },
]

function userMessage(content: string): ModelMessage {
  return { role: 'user', content }
}
