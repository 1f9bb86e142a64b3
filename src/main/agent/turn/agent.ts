import type { LanguageModel, ModelMessage } from 'ai'
import type { AgentTool } from '../tools/tool'
import { ModelDialogue, userMessage } from './model-dialogue'
import { runToolCalls } from './tool-calls'
import type { AgentAnswer, AgentSource, AgentTurnCallbacks } from './turn'

/** A model that goes round in circles would do so for good. */
const MAX_ROUNDS = 60
/** In words: without the tools, some services refuse the calls of the rounds before. */
const LAST_ROUND =
  'No tool can run any more. Answer now, in words only: what you have found and done, and what is missing.'
/** A call that wasn't whole would come as long once more. */
const CUT_OFF = 'Your message was too long and was cut off. Do it in several steps, each with less text.'

export interface Agent {
  source: AgentSource
  model: LanguageModel
  tools: readonly AgentTool[]
  callbacks: AgentTurnCallbacks
  /** Asked after the tools of each round. */
  mayGoOn(): boolean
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
): Promise<AgentAnswer | null> {
  const dialogue = new ModelDialogue(agent, earlier, signal)
  const messages: ModelMessage[] = [userMessage(prompt)]
  for (let round = 1; ; round++) {
    const isLast = round === MAX_ROUNDS
    const asked = isLast ? [...messages, userMessage(LAST_ROUND)] : messages
    const { text, toolCalls, response, isCutOff } = await dialogue.ask(asked)
    const isAddedTo = steering.length > 0
    if (toolCalls.length === 0 && !isAddedTo) {
      // Some only think.
      if (!text) return null
      return { finalText: text, brokenOffBy: isCutOff ? 'length' : undefined }
    }
    agent.callbacks.onToolRoundComplete?.(agent.source)
    // Not every model listens.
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
