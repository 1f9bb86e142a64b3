import type { LanguageModel, ModelMessage } from 'ai'
import type { AgentTool } from '../tools/tool'
import { ModelDialogue, userMessage } from './model-dialogue'
import { runToolCalls } from './tool-calls'
import type { AgentAnswer, AgentSource, AgentTurnCallbacks } from './turn'

/**
 * Most times that the model is asked without a new message of the user: it could go on calling the same tools
 * forever.
 */
const MAX_ROUNDS = 60
/**
 * Tells the model in the last request to answer without tools. The request still lists them, since some
 * services refuse earlier tool calls without them.
 */
const LAST_ROUND =
  'No tool can run any more. Answer now, in words only: what you have found and done, and what is missing.'
/** Tells the model that its tool call was cut off, since it would repeat the call at the same length. */
const CUT_OFF = 'Your message was too long and was cut off. Do it in several steps, each with less text.'

export interface Agent {
  source: AgentSource
  model: LanguageModel
  tools: readonly AgentTool[]
  callbacks: AgentTurnCallbacks
  /** Returns whether the agent may go on. Called after the tool calls of each message. */
  mayGoOn(): boolean
}

export interface AgentTask {
  /** Earlier messages of the conversation, oldest first. */
  earlier?: readonly ModelMessage[]
  prompt: string
  /** Messages that the user adds while the agent is working. The agent removes those that it has read. */
  steering?: string[]
}

/**
 * Asks the model and runs the tools that it calls, until it answers without a call. Resolves to `null` when
 * it answers nothing. The `ai` package has such a loop as well, but this one waits for its tools when it is
 * stopped, and still reads a message that the user adds during the last answer.
 */
export async function runAgent(
  agent: Agent,
  { earlier = [], prompt, steering = [] }: AgentTask,
  signal: AbortSignal,
): Promise<AgentAnswer | null> {
  const dialogue = new ModelDialogue(agent, earlier, signal)
  const messages: ModelMessage[] = [userMessage(prompt)]
  for (let round = 1; ; round++) {
    const isLast = round === MAX_ROUNDS
    const asked = isLast ? [...messages, userMessage(LAST_ROUND)] : messages
    const { text, toolCalls, response, isCutOff } = await dialogue.ask(asked)
    const isAddedTo = steering.length > 0
    if (toolCalls.length === 0 && !isAddedTo) {
      // The turn has no answer if the model has returned only its reasoning, as some do.
      if (!text) return null
      return { finalText: text, brokenOffBy: isCutOff ? 'length' : undefined }
    }
    agent.callbacks.onToolRoundComplete?.(agent.source)
    // Break off the turn if the model calls a tool although `LAST_ROUND` forbids it.
    if (isLast && !isAddedTo) return { finalText: '', brokenOffBy: 'steps' }
    if (response) messages.push(response)
    if (toolCalls.length > 0) {
      messages.push(await runToolCalls(agent, toolCalls, signal))
      if (isCutOff) messages.push(userMessage(CUT_OFF))
    }
    if (!agent.mayGoOn()) return { finalText: '', brokenOffBy: 'closed_window' }
    if (isAddedTo) round = 0
    messages.push(...steering.splice(0).map(userMessage))
  }
}
