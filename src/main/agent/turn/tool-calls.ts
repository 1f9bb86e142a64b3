import { randomUUID } from 'node:crypto'
import type { ToolModelMessage, ToolResultPart, ToolSet, TypedToolCall } from 'ai'
import { marked } from '#shared/agent/marked-text'
import { RefusedByUser } from '../tools/tool'
import type { Agent } from './agent'
import type { AgentToolEvent } from './turn'

type ToolCall = TypedToolCall<ToolSet>

/** Longer tool results are cut, since each further request to the model contains them again. */
const MAX_RESULT_LENGTH = 100_000
/** Time after an abort until the running tools are no longer awaited. Normally they end much earlier. */
const GIVEN_UP_AFTER_MS = 5_000

/** Runs the tool calls and returns their results and errors in the order of the calls. */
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

  return untilGivenUp(signal, async givenUp => {
    const content: ToolResultPart[] = []
    for (const round of rounds) {
      signal.throwIfAborted()
      content.push(...(await Promise.all(round.map(call => runToolCall(agent, call, signal, givenUp)))))
    }
    return { role: 'tool', content }
  })
}

/**
 * Runs tools. If they haven't ended a while after `signal` was aborted, `givenUp` rejects and they are no
 * longer awaited: a disconnected network drive may never answer.
 */
async function untilGivenUp<Result>(
  signal: AbortSignal,
  work: (givenUp: Promise<never>) => Promise<Result>,
): Promise<Result> {
  let timer: NodeJS.Timeout | undefined
  let startTimer = () => {}
  const givenUp = new Promise<never>((_, reject) => {
    startTimer = () => {
      timer = setTimeout(() => reject(signal.reason), GIVEN_UP_AFTER_MS)
    }
  })
  signal.addEventListener('abort', startTimer)
  try {
    return await work(givenUp)
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', startTimer)
  }
}

async function runToolCall(
  agent: Agent,
  call: ToolCall,
  signal: AbortSignal,
  givenUp: Promise<never>,
): Promise<ToolResultPart> {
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
  const { result, isError, isFromUser } = await execute()
  const resultText = withinLength(result)
  callbacks.onToolEnd?.({ ...event, resultText, isError, isRefused: isError && isFromUser })
  return {
    type: 'tool-result',
    toolCallId,
    toolName,
    output: {
      type: isError ? 'error-text' : 'text',
      value: isFromUser ? resultText : marked('tool_data', resultText),
    },
  }

  async function execute() {
    try {
      const tool = toolOf(agent, call)
      // Tell the model if it has called an unknown tool or passed a wrong input.
      if (!tool || call.invalid) throw call.error
      const answer = tool.execute(call.input, {
        id: toolCallId,
        signal,
        onUpdate: partialText => callbacks.onToolUpdate?.({ ...event, partialText }),
      })
      const result = await Promise.race([answer, givenUp])
      return {
        result: typeof result === 'string' ? result : JSON.stringify(result ?? null),
        isError: false,
        isFromUser: toolName === 'ask_user',
      }
    } catch (error) {
      const result = error instanceof Error ? error.message : String(error)
      return { result, isError: true, isFromUser: error instanceof RefusedByUser }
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
