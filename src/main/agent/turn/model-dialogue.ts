import { asSchema, jsonSchema, type ModelMessage, streamText, type ToolSet, type UserModelMessage } from 'ai'
import type { AgentTool } from '../tools/tool'
import type { Agent } from './agent'
import { fitContext, sizeOf } from './context-length'
import { NuvVantuRuntimeError } from './turn'

/** Matches reasoning at the start of an answer that has only a closing tag, as some models write it. */
const UNMARKED_THOUGHTS = /^.*?\n<\/think>\n+/s

/** The exchange between an agent and its model in one turn. */
export class ModelDialogue {
  readonly #agent: Agent
  readonly #earlier: readonly ModelMessage[]
  readonly #signal: AbortSignal
  /**
   * Size in tokens to which the messages are shortened after the model has refused a request as too long:
   * some services reveal their limit only that way. `undefined` until then, for the usual limit.
   */
  #maxTokens: number | undefined

  constructor(agent: Agent, earlier: readonly ModelMessage[], signal: AbortSignal) {
    this.#agent = agent
    this.#earlier = earlier
    this.#signal = signal
  }

  async ask(messages: readonly ModelMessage[]) {
    for (;;) {
      const context = fitContext(this.#earlier, messages, this.#maxTokens)
      let hasBegun = false
      try {
        return await this.#ask(context, () => {
          hasBegun = true
        })
      } catch (error) {
        const isFull = error instanceof NuvVantuRuntimeError && error.code === 'context_full'
        if (!isFull || hasBegun) throw error
        this.#maxTokens = Math.floor(sizeOf(context) / 2)
        const isShorter = sizeOf(fitContext(this.#earlier, messages, this.#maxTokens)) < sizeOf(context)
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
      // Ignore errors of the request here: they also come as parts of the stream, and are thrown below.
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
      // Take only the assistant's message. There may also be a tool message with errors of invalid calls, but
      // `runToolCalls` answers those together with all others.
      response: responses.find(({ role }) => role === 'assistant'),
    }
  }
}

const offer = ({ name, description, parameters }: AgentTool): [string, ToolSet[string]] => [
  name,
  { description, inputSchema: withNullsLeftOut(parameters) },
]

/**
 * Removes `null` from the input of a tool where the tool doesn't accept it: many models write it for
 * parameters that they want to leave out.
 */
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

/** Deletes only those `null` values from the input of a tool that the tool has refused. */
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

/** Joins consecutive text messages of the same role, since some services refuse them. */
function joinWords(messages: readonly ModelMessage[]): ModelMessage[] {
  const joined: ModelMessage[] = []
  for (const message of messages) {
    const last = joined.at(-1)
    if (last?.role !== message.role || !areWords(last.content) || !areWords(message.content)) {
      joined.push(message)
      continue
    }
    // Skip a repeated message: a user who sends it again after an error wants it done only once.
    if (last.content === message.content) continue
    const content = `${last.content}\n\n${message.content}`
    joined[joined.length - 1] = { ...last, content } as ModelMessage
  }
  return joined
}

const areWords = (content: ModelMessage['content']) => typeof content === 'string'
