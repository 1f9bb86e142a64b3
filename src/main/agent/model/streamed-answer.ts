/*
 * Converts the JSON frames of a streamed chat answer into AI SDK stream parts. The caller hands
 * each frame to take in order of arrival, and gets reasoning and text back at once, while tool
 * call pieces, finish reason and usage collect in private fields. After the last frame, finish
 * closes the open blocks and returns the calls and totals; brokenOff supplies the error for a
 * stream that stops early. Malformed fields mostly fall back to empty values, but invalid JSON,
 * error frames and incomplete calls throw.
 */
import type {
  LanguageModelV3FinishReason,
  LanguageModelV3StreamPart,
  LanguageModelV3ToolCall,
  LanguageModelV3Usage,
} from '@ai-sdk/provider'
import { z } from 'zod'
import { modelFailure } from './model-failure'

/**
 * A missing, null or mistyped string becomes '', so pieces can be joined and `||` can choose a
 * default without further checks.
 */
const text = z.string().catch('')
const count = z.number().optional().catch(undefined)

const toolCallPieceSchema = z.object({
  index: z.number().catch(0),
  id: text,
  function: z.object({ name: text, arguments: text }).catch({ name: '', arguments: '' }),
})

const choiceSchema = z.object({
  finish_reason: text,
  delta: z
    .object({ reasoning_content: text, content: text, tool_calls: z.array(toolCallPieceSchema).catch([]) })
    .catch({ reasoning_content: '', content: '', tool_calls: [] }),
})

const usageSchema = z.object({
  prompt_tokens: count,
  prompt_cache_hit_tokens: count,
  completion_tokens: count,
  completion_tokens_details: z.object({ reasoning_tokens: count }).catch({}),
})

/**
 * Only a frame that isn't a JSON object is rejected. One choice that isn't an object empties the
 * whole list.
 */
const frameSchema = z.object({
  type: text,
  code: text,
  message: text,
  usage: usageSchema.optional().catch(undefined),
  choices: z.array(choiceSchema).catch([]),
})

interface ToolCall {
  id: string
  name: string
  arguments: string
}

/**
 * Puts an answer of the back end together from its streamed frames. Tool calls are returned only at its end,
 * since none may run for an answer that breaks off.
 */
export class StreamedAnswer {
  /**
   * A Set keeps insertion order, so finish ends the blocks in the order in which they began.
   */
  readonly #begun = new Set<'reasoning' | 'text'>()
  readonly #calls = new Map<number, ToolCall>()
  #frames = 0
  #finishReason = ''
  /**
   * The empty details object lets mapUsage read reasoning_tokens even if no frame carried usage.
   */
  #usage: z.infer<typeof usageSchema> = { completion_tokens_details: {} }

  brokenOff(): Error {
    return modelFailure(
      this.#frames === 0
        ? 'Nuvra Agent 返回了空的或无法解析的 SSE 流'
        : 'Nuvra Agent SSE 流在 [DONE] 前意外结束',
    )
  }

  /**
   * Expects JSON only: the end marker `[DONE]` would throw here, so the caller has to hold it
   * back.
   */
  *take(data: string): Generator<LanguageModelV3StreamPart> {
    const frame = parseFrame(data)
    // Counted after parsing, so a first frame that can't be parsed leaves 0, and brokenOff then
    // reports an empty or unreadable stream.
    this.#frames += 1
    if (frame.type === 'error') {
      throw modelFailure(frame.message || 'Nuvra Agent 流返回未知错误', frame.code)
    }
    // Stored before the check for a choice, so that a frame with usage and no choices still
    // counts. A later usage replaces the earlier one.
    this.#usage = frame.usage ?? this.#usage
    const [choice] = frame.choices
    if (!choice) return
    this.#finishReason = choice.finish_reason || this.#finishReason
    yield* this.#write('reasoning', choice.delta.reasoning_content)
    yield* this.#write('text', choice.delta.content)
    for (const piece of choice.delta.tool_calls) {
      // Pieces with the same index form one call: arguments `{"a"` and then `:1}` become
      // `{"a":1}`. An id or name missing from later pieces adds nothing.
      const call = this.#calls.get(piece.index) ?? { id: '', name: '', arguments: '' }
      this.#calls.set(piece.index, {
        id: call.id + piece.id,
        name: call.name + piece.function.name,
        arguments: call.arguments + piece.function.arguments,
      })
    }
  }

  *finish(): Generator<LanguageModelV3StreamPart> {
    if (this.#frames === 0) throw this.brokenOff()
    if (!this.#finishReason || this.#begun.size + this.#calls.size === 0) {
      throw modelFailure('Nuvra Agent SSE 流缺少最终回答或 finish_reason')
    }
    // The Map has the order of arrival. If index 1 came before index 0, the calls still leave as
    // 0, 1.
    const inOrder = [...this.#calls].sort(([one], [other]) => one - other)
    // At the length limit, a tool call may be cut off. It is passed on anyway, so that the model learns of it
    // and works in smaller steps.
    const mayBeTorn = this.#finishReason === 'length'
    // Converted before the first yield, so that one bad call throws before any end part or other
    // call has gone out.
    const calls = inOrder.map(([, call]) => toToolCall(call, mayBeTorn))
    for (const kind of this.#begun) yield { type: `${kind}-end`, id: kind }
    yield* calls
    yield {
      type: 'finish',
      finishReason: { unified: this.#stopReason(), raw: this.#finishReason },
      usage: mapUsage(this.#usage),
    }
  }

  *#write(kind: 'reasoning' | 'text', delta: string): Generator<LanguageModelV3StreamPart> {
    // An empty delta must not open a block, since finish counts begun blocks as content.
    if (!delta) return
    if (!this.#begun.has(kind)) yield { type: `${kind}-start`, id: kind }
    this.#begun.add(kind)
    yield { type: `${kind}-delta`, id: kind, delta }
  }

  #stopReason(): LanguageModelV3FinishReason['unified'] {
    if (this.#finishReason === 'length') return 'length'
    // Collected calls outweigh a finish reason such as "stop", but not "length", which is checked
    // first.
    if (this.#calls.size > 0 || ['tool_calls', 'function_call'].includes(this.#finishReason)) {
      return 'tool-calls'
    }
    return 'stop'
  }
}

function parseFrame(data: string): z.infer<typeof frameSchema> {
  const frame = frameSchema.safeParse(parseJson(data, 'Nuvra Agent SSE 帧不是合法 JSON'))
  if (!frame.success) throw modelFailure('Nuvra Agent SSE 帧格式无效')
  return frame.data
}

function toToolCall({ id, name, arguments: json }: ToolCall, mayBeTorn: boolean): LanguageModelV3ToolCall {
  // Required even for a call that may be cut off; only the check of its arguments is skipped then.
  if (!id || !name) throw modelFailure('Nuvra Agent 返回了不完整的工具调用')
  // A call without arguments gets an empty object, which passes the check below.
  const input = json.trim() || '{}'
  if (!mayBeTorn) requireRecord(input, name)
  return { type: 'tool-call', toolCallId: id, toolName: name, input }
}

function requireRecord(input: string, toolName: string): void {
  const parsed = parseJson(input, `工具 ${toolName} 的参数不是合法 JSON`)
  if (typeof parsed !== 'object' || parsed === null || Array.isArray(parsed)) {
    throw modelFailure(`工具 ${toolName} 的参数必须是 JSON 对象`)
  }
}

function parseJson(json: string, complaint: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    throw modelFailure(complaint)
  }
}

/**
 * Undefined means that the count is unknown, not zero.
 */
function mapUsage(usage: z.infer<typeof usageSchema>): LanguageModelV3Usage {
  const { prompt_tokens, prompt_cache_hit_tokens, completion_tokens, completion_tokens_details } = usage
  return {
    inputTokens: {
      total: prompt_tokens,
      noCache: undefined,
      cacheRead: prompt_cache_hit_tokens,
      cacheWrite: undefined,
    },
    outputTokens: {
      total: completion_tokens,
      text: undefined,
      reasoning: completion_tokens_details.reasoning_tokens,
    },
  }
}
