/*
 * Tests `streamByokChat` against a scripted `fetch`, so no request leaves the process. Each test
 * builds event streams, error responses or thrown errors and hands them to `ask` in the order in
 * which the attempts receive them. It then checks the stream parts, the failure or the recorded
 * requests. A failure before the stream begins comes back as `failure`, whereas one in the middle
 * of an answer is the last of the `parts`. Pauses before retries are real, so the tests with a
 * busy provider take a second or more.
 */
import type { LanguageModelV3StreamPart } from '@ai-sdk/provider'
import { expect, test, vi } from 'vitest'
import { streamByokChat } from './own-key-chat'

const KEY = 'own-key-123456'

const chunk = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ delta, finish_reason }] })}\n\n`
/**
 * The arguments are complete JSON at once, so nothing in the call itself shows whether the rest of
 * the answer will arrive.
 */
const toolCall = chunk({
  tool_calls: [{ index: 0, id: 'a', function: { name: 'ls', arguments: '{}' } }],
})
const answer = (text: string) => new Response(text, { headers: { 'content-type': 'text/event-stream' } })
const refusal = (status: number, message: string) => Response.json({ error: { message } }, { status })

/**
 * Only the `code` mentions the quota, so the error is classified correctly only if the whole body
 * is examined, not just the message. This is a function because a response body can be read only
 * once and each attempt needs its own.
 */
const usedUp = () =>
  Response.json({ error: { message: 'No more today', code: 'insufficient_quota' } }, { status: 429 })

/** Sends a request to a fake model that gives these answers, one for each attempt. */
async function ask(...answers: (Response | Error)[]) {
  const fetch = vi.fn<typeof globalThis.fetch>(async () => {
    // Each attempt uses up one answer. An `Error` is thrown, as `fetch` does when there is no
    // connection.
    const next = answers.shift()!
    if (next instanceof Error) throw next
    return next
  })
  const requests = () => fetch.mock.calls.map(([, request]) => JSON.parse(String(request?.body)))
  const parts: LanguageModelV3StreamPart[] = []
  const route = {
    kind: 'byok',
    baseUrl: 'https://models.example/v1',
    model: 'm',
    reasoningEffort: 'max',
    apiKey: KEY,
    systemPrompt: 'You are Nuvra.',
    fetch,
  } as const
  // The second handler receives only a rejection of `streamByokChat` itself. On success the first
  // handler returns nothing, so `failure` is `undefined`.
  const failure = await streamByokChat(route, {
    prompt: [
      { role: 'system', content: 'Somebody else' },
      { role: 'user', content: [{ type: 'text', text: 'hi' }] },
    ],
  }).then(
    async ({ stream }) => {
      for await (const part of stream) parts.push(part)
    },
    error => error,
  )
  return { parts, failure, requests, fetch }
}

test('the endpoint gets the system prompt, the reasoning effort and the key, and tool calls follow at the end', async () => {
  const { parts, requests, fetch } = await ask(
    answer(`${chunk({ content: 'Let me see' })}${toolCall}${chunk({}, 'tool_calls')}data: [DONE]\n\n`),
  )
  expect(requests()).toEqual([
    expect.objectContaining({
      model: 'm',
      messages: [
        { role: 'system', content: 'You are Nuvra.' },
        { role: 'user', content: 'hi' },
      ],
      reasoning_effort: 'max',
      max_tokens: 8192,
      stream: true,
    }),
  ])
  const [address, request] = fetch.mock.calls[0]!
  expect(String(address)).toBe('https://models.example/v1/chat/completions')
  expect(new Headers(request?.headers).get('authorization')).toBe(`Bearer ${KEY}`)
  // The tool call stands directly before the finish, because it is held back until the answer is
  // complete.
  expect(parts.slice(-2)).toMatchObject([
    { type: 'tool-call', toolName: 'ls', input: '{}' },
    { type: 'finish', finishReason: { unified: 'tool-calls' } },
  ])
})

test('text that a model writes in <think> tags is reasoning and no part of its answer', async () => {
  // The opening tag is split over two chunks, so it has to be recognised across their border.
  const pieces = ['<thi', 'nk>Hm', '</think>', 'Hello'].map(content => chunk({ content }))
  const { parts } = await ask(answer(`${pieces.join('')}${chunk({}, 'stop')}data: [DONE]\n\n`))
  expect(parts.filter(part => 'delta' in part && part.delta)).toMatchObject([
    { type: 'reasoning-delta', delta: 'Hm' },
    { type: 'text-delta', delta: 'Hello' },
  ])
})

test('a model that wants the newer name of the length limit gets that, also in a retry', async () => {
  // The 400 changes the name of the limit, and the 429 leads to a pause and a repetition with the
  // limit unchanged. The third request must therefore still use the newer name.
  const { failure, requests } = await ask(
    refusal(400, "Unsupported parameter: 'max_tokens'. Use 'max_completion_tokens' instead."),
    refusal(429, 'Rate limit reached'),
    answer(`${chunk({ content: 'Hi' }, 'stop')}data: [DONE]\n\n`),
  )
  expect(failure).toBeUndefined()
  expect(requests()[2]).toMatchObject({ max_completion_tokens: 8192 })
  expect(requests()[2]).not.toHaveProperty('max_tokens')
})

test('a busy provider is asked again after the pause that it names, unless the pause is too long', async () => {
  const busy = (retryAfter: string) =>
    Response.json({}, { status: 429, headers: { 'retry-after': retryAfter } })
  // The provider asks for 2 seconds, which is more than the minimum pause of 1 second, so the
  // longer one counts.
  const begun = performance.now()
  const answered = await ask(busy('2'), answer(`${chunk({ content: 'Hi' }, 'stop')}data: [DONE]\n\n`))
  expect(answered.failure).toBeUndefined()
  expect(performance.now() - begun).toBeGreaterThan(1_990)

  // An hour is far above the longest pause of 30 seconds, so the request fails at once, and
  // `retryAt` tells when to try again.
  const inAnHour = new Date(Date.now() + 3_600_000)
  const { failure, requests } = await ask(busy(inAnHour.toUTCString()))
  // The date in the header has no milliseconds, so the time can be off by almost a second.
  expect(Math.abs(failure.retryAt - inAnHour.getTime())).toBeLessThan(1_000)
  expect(requests()).toHaveLength(1)
})

// Neither text contains `max_completion_tokens`, so the limit is dropped, not renamed. The second
// doesn't name the parameter at all and is recognised as a complaint about the context length.
test.each([
  'max_tokens is too large: 8192. This model supports at most 4096 completion tokens.',
  "This model's maximum context length is 8192 tokens (1000 in the messages, 8192 in the answer)",
])('a model that refuses the length limit is asked again without one: %s', async complaint => {
  const { failure, requests } = await ask(
    refusal(400, complaint),
    answer(`${chunk({ content: 'Hi' }, 'stop')}data: [DONE]\n\n`),
  )
  expect(failure).toBeUndefined()
  expect(requests()[1]).not.toHaveProperty('max_tokens')
})

// Each row has a name, the answers, the error code and the message without its code. A 401 isn't
// retried, whereas the other two are repeated once, hence their two answers. In the last row, 443
// is a port and must not be taken for an HTTP status.
test.each([
  [
    'a wrong key',
    [refusal(401, `Incorrect API key provided: ${KEY}`)],
    'byok_unauthorized',
    '401 Incorrect API key provided: [redacted]',
  ],
  ['a used-up account, twice', [usedUp(), usedUp()], 'byok_quota_exceeded', '429 No more today'],
  [
    'a closed port, twice',
    Array.from(
      { length: 2 },
      () => new TypeError('fetch failed', { cause: new Error('connect ECONNREFUSED 10.0.0.1:443') }),
    ),
    'byok_network',
    'Cannot connect to API: connect ECONNREFUSED 10.0.0.1:443',
  ],
])('%s is reported with its error code and without the key', async (_, answers, code, message) => {
  const { failure, requests } = await ask(...answers)
  expect(failure).toMatchObject({ code, message: `${code}: ${message}` })
  // The spread copies only enumerable properties, which the stack is not, so it is checked
  // separately.
  expect(JSON.stringify({ ...failure }) + String(failure?.stack)).not.toContain(KEY)
  expect(requests()).toHaveLength(answers.length)
})

// In both rows the tool call itself arrives whole, and only the proper end of the answer is
// lacking.
test.each([
  ['stops in the middle', '', 'byok_provider_error'],
  ['reports an error', 'data: {"error":{"message":"Rate limit reached"}}\n\n', 'byok_rate_limited'],
])('an answer that %s calls no tool', async (_, rest, code) => {
  const { parts } = await ask(answer(toolCall + rest))
  expect(parts.at(-1)).toMatchObject({ type: 'error', error: { code } })
  expect(parts).not.toContainEqual(expect.objectContaining({ type: 'tool-call' }))
})
