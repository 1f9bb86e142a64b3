/*
 * Runs streamBackendChat against made-up responses and checks the parts it emits, the errors it
 * fails with and the request it sends. Small builders write server-sent events as text, `stream`
 * cuts that text into byte chunks, and `partsOf` collects the parts that come out. Failures come
 * in two kinds: those before a stream is open reject the call, while those within the answer
 * arrive as a last error part, except after an abort, when reading the stream rejects.
 */
import { ReadableStream } from 'node:stream/web'
import type { LanguageModelV3CallOptions, LanguageModelV3StreamPart } from '@ai-sdk/provider'
import { expect, test, vi } from 'vitest'
import { AgentAuthError, type AgentFetch } from './agent-fetch'
import { streamBackendChat } from './backend-chat'
import { buildPromptVariables } from './prompt-variables'

const question: LanguageModelV3CallOptions = {
  prompt: [{ role: 'user', content: [{ type: 'text', text: 'hi' }] }],
}
const variables = buildPromptVariables('bear')

/**
 * A chunk carries a null `finish_reason` until the answer ends, hence the default. The blank line
 * behind the data is what completes an event.
 */
const frame = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ delta, finish_reason }] })}\n\n`
/**
 * `index` says which call a piece belongs to, since the pieces of several calls may arrive
 * interleaved.
 */
const call = (index: number, piece: object) => frame({ tool_calls: [{ index, ...piece }] })
/**
 * A regular end takes both halves, a finish reason and then [DONE]; failing cases below leave out
 * one or the other.
 */
const END = `${frame({}, 'stop')}data: [DONE]\n\n`

function respond(bytes: Iterable<Uint8Array> | AsyncIterable<Uint8Array>): Response {
  // Node's own stream class has `from`, but its type differs from the one that Response expects,
  // hence the cast.
  const body = ReadableStream.from(bytes) as unknown as BodyInit
  return new Response(body, { headers: { 'content-type': 'text/event-stream; charset=utf-8' } })
}

/** A response whose bytes arrive five at a time, so that characters are split as well. */
function stream(text: string): Response {
  const bytes = new TextEncoder().encode(text)
  // Twelve bytes, for example, become chunks of 5, 5 and 2. An empty text gives no chunks at all,
  // which makes a response that ends at once.
  return respond(Array.from({ length: Math.ceil(bytes.length / 5) }, (_, i) => bytes.slice(i * 5, i * 5 + 5)))
}

async function partsOf(
  agentFetch: AgentFetch,
  abortSignal?: AbortSignal,
): Promise<LanguageModelV3StreamPart[]> {
  const { stream } = await streamBackendChat(agentFetch, variables, { ...question, abortSignal })
  const parts: LanguageModelV3StreamPart[] = []
  for await (const part of stream) parts.push(part)
  return parts
}

// Call 1 arrives before call 0, yet is emitted after it, so the order comes from `index`. The
// pieces of call 0 are joined field by field: 'a' and '1' give the id a1, 'read_' and 'note' the
// name read_note, and the two argument pieces {"id":1}. Call 1 has empty arguments, which become
// {}.
test('an answer is put together from its pieces, and its tool calls follow in order at the end', async () => {
  const usage = { prompt_tokens: 7, completion_tokens: 5, completion_tokens_details: { reasoning_tokens: 2 } }
  const parts = await partsOf(async () =>
    stream(
      [
        ': a comment\r\nevent: message\r\n',
        call(1, { id: 'b', function: { name: 'ls', arguments: '' } }),
        frame({ content: '好' }),
        call(0, { id: 'a', function: { name: 'read_', arguments: '{"id"' } }),
        frame({ reasoning_content: '想' }),
        call(0, { id: '1', function: { name: 'note', arguments: ':1}' } }),
        frame({ content: '的' }),
        frame({}, 'tool_calls'),
        `data:${JSON.stringify({ usage })}\n\n`,
        // The last line of a stream may come without a line end.
        'data: [DONE]',
      ].join(''),
    ),
  )
  // Text and reasoning each keep one block open although they alternate, so both end only after
  // the last delta.
  expect(parts).toEqual([
    { type: 'stream-start', warnings: [] },
    { type: 'text-start', id: 'text' },
    { type: 'text-delta', id: 'text', delta: '好' },
    { type: 'reasoning-start', id: 'reasoning' },
    { type: 'reasoning-delta', id: 'reasoning', delta: '想' },
    { type: 'text-delta', id: 'text', delta: '的' },
    { type: 'text-end', id: 'text' },
    { type: 'reasoning-end', id: 'reasoning' },
    { type: 'tool-call', toolCallId: 'a1', toolName: 'read_note', input: '{"id":1}' },
    { type: 'tool-call', toolCallId: 'b', toolName: 'ls', input: '{}' },
    {
      type: 'finish',
      finishReason: { unified: 'tool-calls', raw: 'tool_calls' },
      usage: {
        inputTokens: expect.objectContaining({ total: 7 }),
        outputTokens: expect.objectContaining({ total: 5, reasoning: 2 }),
      },
    },
  ])
})

const text = frame({ content: 'half' })

test.each([
  ['nothing at all', '', 'Nuvra Agent 返回了空的或无法解析的 SSE 流'],
  ['no end', text + frame({}, 'stop'), 'Nuvra Agent SSE 流在 [DONE] 前意外结束'],
  ['no reason for its end', `${text}data: [DONE]\n\n`, 'Nuvra Agent SSE 流缺少最终回答或 finish_reason'],
  ['no content', END, 'Nuvra Agent SSE 流缺少最终回答或 finish_reason'],
  ['a broken frame', 'data: {"a"\n\n', 'Nuvra Agent SSE 帧不是合法 JSON'],
  ['a frame of another form', 'data: []\n\n', 'Nuvra Agent SSE 帧格式无效'],
  [
    'an error',
    'data: {"type":"error","code":"upstream_timeout","message":"slow"}\n\n',
    'upstream_timeout: slow',
  ],
  ['an error without words', 'data: {"type":"error"}\n\n', 'Nuvra Agent 流返回未知错误'],
  ['a nameless tool', call(0, { id: 'a' }) + END, 'Nuvra Agent 返回了不完整的工具调用'],
  [
    'a torn input after a good one',
    call(0, { id: 'a', function: { name: 'ls', arguments: '{}' } }) +
      call(1, { id: 'b', function: { name: 'bash', arguments: '{"command":"rm' } }) +
      END,
    '工具 bash 的参数不是合法 JSON',
  ],
  [
    'an input that is no record',
    call(0, { id: 'a', function: { name: 'ls', arguments: '[]' } }) + END,
    '工具 ls 的参数必须是 JSON 对象',
  ],
])('an answer with %s ends with an error and calls no tool', async (_, answer, message) => {
  const parts = await partsOf(async () => stream(answer))
  expect(parts.at(-1)).toMatchObject({ type: 'error', error: { message } })
  // A valid call must be held back too: in the row with `ls` and `bash`, passing on `ls` would let
  // it run for an answer that is then reported as failed.
  expect(parts).not.toContainEqual(expect.objectContaining({ type: 'tool-call' }))
})

test('a tool call that was cut off at the length limit is passed on, so that the agent can tell the model', async () => {
  // The input is as torn as that of `bash` above, but the finish reason is 'length' instead of
  // 'stop', so it goes through unchanged and no error part follows.
  const torn = call(0, { id: 'a', function: { name: 'write', arguments: '{"content":"Once' } })
  const parts = await partsOf(async () => stream(`${torn}${frame({}, 'length')}data: [DONE]\n\n`))
  expect(parts.slice(-2)).toMatchObject([
    { type: 'tool-call', toolName: 'write', input: '{"content":"Once' },
    { type: 'finish', finishReason: { unified: 'length' } },
  ])
})

const refuse = (body: string, status = 200) => Promise.resolve(new Response(body, { status }))

// None of these gets as far as an open stream, so the call itself rejects, with a `code` that
// callers can tell apart. The message starts with that code unless it is provider_error.
test.each<[string, () => Promise<Response>, string, string]>([
  [
    'a refusal',
    () => refuse('{"error":{"code":"agent_rate_limited","message":"later"}}', 429),
    'agent_rate_limited',
    'agent_rate_limited: later',
  ],
  ['a refusal without words', () => refuse('{}', 500), 'provider_error', 'HTTP 500'],
  ['an error page', () => refuse('<html>', 502), 'provider_error', 'HTTP 502: <html>'],
  [
    'an answer of another kind',
    async () => Response.json({}),
    'provider_error',
    'Nuvra Agent 未返回 SSE 流（content-type: application/json）',
  ],
  [
    'a missing sign-in',
    () => Promise.reject(new AgentAuthError('unauthorized', '请先登录', 401)),
    'unauthorized',
    'unauthorized: 请先登录',
  ],
  [
    'a dead network',
    () => Promise.reject(new TypeError('fetch failed', { cause: { code: 'ECONNREFUSED' } })),
    'network_error',
    'network_error: fetch failed (ECONNREFUSED)',
  ],
])('%s is reported with its error code', async (_, agentFetch, code, message) => {
  await expect(partsOf(agentFetch)).rejects.toMatchObject({ code, message })
})

test('an aborted answer fails only with the abort error', async () => {
  const stop = new AbortController()
  async function* tornText() {
    yield new TextEncoder().encode(text)
    // The abort has to come before the throw: the signal is looked at when the error is caught,
    // and if it weren't aborted by then, the stream would end with an error part instead of
    // rejecting.
    stop.abort()
    throw new TypeError('terminated')
  }
  await expect(partsOf(async () => respond(tornText()), stop.signal)).rejects.toMatchObject({
    name: 'AbortError',
  })
})

test('the back end gets the conversation without system messages, and the variables for its own prompt', async () => {
  const agentFetch = vi.fn<AgentFetch>(async () => stream(text + END))
  await streamBackendChat(agentFetch, variables, {
    prompt: [
      { role: 'system', content: 'Be kind.' },
      {
        role: 'assistant',
        content: [
          { type: 'reasoning', text: 'Hm' },
          { type: 'tool-call', toolCallId: 'a', toolName: 'ls', input: { path: '.' } },
        ],
      },
      {
        role: 'tool',
        content: [
          { type: 'tool-result', toolCallId: 'a', toolName: 'ls', output: { type: 'text', value: 'x.md' } },
        ],
      },
      {
        role: 'user',
        content: [
          { type: 'text', text: 'one' },
          { type: 'text', text: 'two' },
        ],
      },
    ],
    tools: [{ type: 'function', name: 'ls', description: 'Lists files', inputSchema: { type: 'object' } }],
  })
  // Arrays must match in length here, so the three messages also prove that the system message is
  // gone. Extra object fields, such as `stream`, are allowed.
  expect(agentFetch.mock.calls[0]?.[1]).toMatchObject({
    accept: 'sse',
    body: {
      ...variables,
      model: 'chat-agent',
      messages: [
        {
          role: 'assistant',
          content: null,
          reasoning_content: 'Hm',
          tool_calls: [{ id: 'a', type: 'function', function: { name: 'ls', arguments: '{"path":"."}' } }],
        },
        { role: 'tool', tool_call_id: 'a', name: 'ls', content: 'x.md' },
        { role: 'user', content: 'one\ntwo' },
      ],
      tools: [{ type: 'function', function: { name: 'ls', parameters: { type: 'object' } } }],
      tool_choice: 'auto',
    },
  })
})
