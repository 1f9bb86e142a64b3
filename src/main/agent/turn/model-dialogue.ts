import { asSchema, jsonSchema, type ModelMessage, streamText, type ToolSet, type UserModelMessage } from 'ai'
import type { AgentTool } from '../tools/tool'
import type { Agent } from './agent'
import { fitContext, sizeOf } from './context-length'
import { NuvVantuRuntimeError } from './turn'

/** Some models begin to think without a mark, and only mark where they end. */
const UNMARKED_THOUGHTS = /^.*?\n<\/think>\n+/s

/** What an agent and its model say to each other in one turn, after what was said before. */
export class ModelDialogue {
  readonly #agent: Agent
  readonly #earlier: readonly ModelMessage[]
  readonly #signal: AbortSignal
  /** In tokens. Some services tell only by a refusal how much their model takes in. */
  #room: number | undefined

  constructor(agent: Agent, earlier: readonly ModelMessage[], signal: AbortSignal) {
    this.#agent = agent
    this.#earlier = earlier
    this.#signal = signal
  }

  async ask(messages: readonly ModelMessage[]) {
    for (;;) {
      const context = fitContext(this.#earlier, messages, this.#room)
      let hasBegun = false
      try {
        return await this.#ask(context, () => {
          hasBegun = true
        })
      } catch (error) {
        const isFull = error instanceof NuvVantuRuntimeError && error.code === 'context_full'
        if (!isFull || hasBegun) throw error
        this.#room = Math.floor(sizeOf(context) / 2)
        const isShorter = sizeOf(fitContext(this.#earlier, messages, this.#room)) < sizeOf(context)
        if (!isShorter) throw error
      }
    }
  }

  async #ask(messages: readonly ModelMessage[], onBegun: () => void) {
    const { model, tools, callbacks, source } = this.#agent
    this.#signal.throwIfAborted()
    const answer = streamText({
      model,
      messages: joinWords(messages),
      tools: Object.fromEntries(tools.map(offer)),
      abortSignal: this.#signal,
      maxRetries: 0,
      // It comes with the stream, too.
      onError() {},
    })
    const isHeard = source.depth === 0
    for await (const part of answer.fullStream) {
      if (part.type === 'error') throw part.error
      if (part.type !== 'text-delta' && part.type !== 'reasoning-delta') continue
      onBegun()
      if (!isHeard) continue
      if (part.type === 'text-delta') callbacks.onTextDelta?.(part.text, source)
      else callbacks.onReasoningDelta?.(part.text, source)
    }
    this.#signal.throwIfAborted()
    const { messages: responses } = await answer.response
    return {
      text: (await answer.text).replace(UNMARKED_THOUGHTS, ''),
      toolCalls: await answer.toolCalls,
      isCutOff: (await answer.finishReason) === 'length',
      // Calls that don't fit their tool are answered already; they are with all others once the tools have run.
      response: responses.find(({ role }) => role === 'assistant'),
    }
  }
}

const offer = ({ name, description, parameters }: AgentTool): [string, ToolSet[string]] => [
  name,
  { description, inputSchema: withNullsLeftOut(parameters) },
]

/** Many models write null where they mean to say nothing. */
function withNullsLeftOut(parameters: AgentTool['parameters']) {
  return jsonSchema(asSchema(parameters).jsonSchema, {
    validate(input) {
      const { error } = parameters.safeParse(input)
      const wanted = error ? withoutNulls(input, error.issues) : input
      const result = parameters.safeParse(wanted)
      return result.success ? { success: true, value: result.data } : result
    },
  })
}

/** But where the tool takes them. */
function withoutNulls(input: unknown, refused: readonly { path: PropertyKey[] }[]): unknown {
  type Part = Record<PropertyKey, unknown> | undefined
  const changed = structuredClone(input)
  for (const { path } of refused) {
    const holder = path.slice(0, -1).reduce((part, name) => (part as Part)?.[name], changed) as Part
    const name = path.at(-1)
    if (name !== undefined && holder?.[name] === null) delete holder[name]
  }
  return changed
}

export const userMessage = (content: string): UserModelMessage => ({ role: 'user', content })

/** Some services refuse two messages in a row of which one speaker says both. */
function joinWords(messages: readonly ModelMessage[]): ModelMessage[] {
  const joined: ModelMessage[] = []
  for (const message of messages) {
    const last = joined.at(-1)
    if (last?.role !== message.role || !areWords(last.content) || !areWords(message.content)) {
      joined.push(message)
      continue
    }
    // Whoever tries again after a failure wants it done once.
    if (last.content === message.content) continue
    const content = `${last.content}\n\n${message.content}`
    joined[joined.length - 1] = { ...last, content } as ModelMessage
  }
  return joined
}

const areWords = (content: ModelMessage['content']) => typeof content === 'string'
