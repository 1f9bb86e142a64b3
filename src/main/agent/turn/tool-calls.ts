import { randomUUID } from 'node:crypto'
import type { ToolModelMessage, ToolResultPart, ToolSet, TypedToolCall } from 'ai'
import type { Agent } from './agent'
import type { AgentToolEvent } from './turn'

type ToolCall = TypedToolCall<ToolSet>

/** Every further question to the model repeats it. */
const MAX_RESULT_LENGTH = 100_000

/** What the tools answered, failures too, in the order of the calls. */
export async function runToolCalls(
  agent: Agent,
  calls: readonly ToolCall[],
  signal: AbortSignal,
): Promise<ToolModelMessage> {
  const isParallel = (call: ToolCall) => toolOf(agent, call)?.executionMode === 'parallel'
  const rounds: ToolCall[][] = []
  for (const call of calls) {
    const last = rounds.at(-1)
    if (last?.every(isParallel) && isParallel(call)) last.push(call)
    else rounds.push([call])
  }

  const content: ToolResultPart[] = []
  for (const round of rounds) {
    signal.throwIfAborted()
    content.push(...(await Promise.all(round.map(call => runToolCall(agent, call, signal)))))
  }
  return { role: 'tool', content }
}

async function runToolCall(agent: Agent, call: ToolCall, signal: AbortSignal): Promise<ToolResultPart> {
  const { callbacks, source } = agent
  const { toolCallId, toolName } = call
  const event: AgentToolEvent = {
    timelineId: randomUUID(),
    toolCallId,
    toolName,
    input: isRecord(call.input) ? call.input : {},
    source,
  }
  callbacks.onToolStart?.(event)
  const { result, isError } = await execute()
  const resultText = withinLength(result)
  callbacks.onToolEnd?.({ ...event, resultText, isError })
  return {
    type: 'tool-result',
    toolCallId,
    toolName,
    output: { type: isError ? 'error-text' : 'text', value: resultText },
  }

  async function execute() {
    try {
      const tool = toolOf(agent, call)
      // Its name or its input is wrong, and the error says which.
      if (!tool || call.invalid) throw call.error
      const result = await tool.execute(call.input, {
        id: toolCallId,
        signal,
        onUpdate: partialText => callbacks.onToolUpdate?.({ ...event, partialText }),
      })
      return { result: typeof result === 'string' ? result : JSON.stringify(result ?? null), isError: false }
    } catch (error) {
      return { result: error instanceof Error ? error.message : String(error), isError: true }
    }
  }
}

const withinLength = (text: string) =>
  text.length > MAX_RESULT_LENGTH
    ? `${text.slice(0, MAX_RESULT_LENGTH)}\n[Cut off after ${MAX_RESULT_LENGTH} characters.]`
    : text

const toolOf = (agent: Agent, call: ToolCall) => agent.tools.find(({ name }) => name === call.toolName)

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
