/*
 * Tests how provider errors are classified, turned into readable messages and cleared of API keys.
 * The tables go from the HTTP status with its body, through whole error texts, to thrown errors
 * with causes. Many rows hold texts that match several patterns, so they fix the order in which
 * the patterns are tried. A change to a pattern or to that order should be checked against all the
 * tables.
 */
import { expect, test } from 'vitest'
import {
  classifyByokError,
  classifyNetworkFailure,
  classifyProviderHttpError,
  errorMessageWithCause,
  extractProviderErrorMessage,
  probeFailure,
  redactSecrets,
} from './provider-errors'

// The row with `tool_choice` also says that a model is "unsupported", yet missing tool support
// takes precedence. "toolbox" shows that only whole words count as a mention of tools, and 418
// stands for statuses without a case of their own.
test.each([
  [401, '', 'unauthorized'],
  [402, '', 'quota_exceeded'],
  [403, '余额不足', 'quota_exceeded'],
  [403, 'not in your country', 'forbidden'],
  [404, 'The model `m` does not exist', 'model_not_found'],
  [404, 'no such page', 'not_found'],
  [429, '{"code":"insufficient_quota"}', 'quota_exceeded'],
  [429, 'slow down', 'rate_limited'],
  [400, 'This model is unsupported with tool_choice', 'tools_unsupported'],
  [422, 'Unknown model', 'model_not_found'],
  [400, 'Bad API-key', 'unauthorized'],
  [400, 'toolbox', 'bad_request'],
  [418, '', 'bad_request'],
  [503, '', 'server_error'],
])('an HTTP error %i with the body "%s" is classified as %s', (status, body, meaning) =>
  expect(classifyProviderHttpError(status, body)).toBe(meaning),
)

// Several of these texts first fall into another class: the first mentions "functions" and would
// count as missing tool support. The last has no status, and its 4096 isn't mistaken for one,
// because a status has exactly three digits.
test.each([
  "400 This model's maximum context length is 8192 tokens. You sent 11000 (8000 in the functions).",
  '400 Your input exceeds the context window of this model.',
  '400 prompt is too long: 210000 tokens > 200000 maximum',
  '400 The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).',
  '400 Please reduce the length of the messages or completion.',
  '413 Request too large for this model',
  '422 Input validation error: `inputs` tokens + `max_new_tokens` must be <= 8193',
  '400 the request exceeds the available context size, try increasing it',
  "400 This model's maximum prompt length is 131072 but the request contains 537812 tokens.",
  '400 Prompt exceeds max length',
  '400 Range of input length should be [1, 30720]',
  '400 Invalid request: Your request exceeded model token limit: 8192',
  '400 Input is too long for requested model.',
  '400 输入内容超长',
  'The model is loaded with context length of only 4096 tokens',
])('"%s" means that the context is full', text => expect(classifyByokError(text)).toBe('context_full'))

// A rate limit stays one even if the text says "too large", since `rate_limited` isn't among the
// vague classes. The 443 after the address is a port, so the text is judged by its words.
test.each([
  ['429 slow down', 'byok_rate_limited'],
  ['429 Request too large: tokens per minute exceeded', 'byok_rate_limited'],
  ['400 max_tokens is too large: 8192', 'byok_provider_error'],
  ['Incorrect API key', 'byok_unauthorized'],
  ['connect ECONNREFUSED 203.0.113.7:443', 'byok_network'],
  ['The request timed out', 'byok_network'],
  ['Something else', 'byok_provider_error'],
])('"%s" is reported as %s', (text, code) => expect(classifyByokError(text)).toBe(code))

// In the first row only the name of the error tells that it was a timeout. A cause contributes its
// message or else its code, in brackets, unless the error's own message already contains it.
test.each([
  [new DOMException('The operation was aborted', 'TimeoutError'), 'timeout', 'The operation was aborted'],
  [new Error('failed', { cause: new Error('connect timeout') }), 'timeout', 'failed (connect timeout)'],
  [new Error('fetch failed', { cause: { code: 'ENOTFOUND' } }), 'network', 'fetch failed (ENOTFOUND)'],
  [new Error('lost: ENOTFOUND', { cause: { code: 'ENOTFOUND' } }), 'network', 'lost: ENOTFOUND'],
  ['odd', 'network', 'odd'],
])('%s is a failure of the kind %s', (error, kind, message) => {
  expect(classifyNetworkFailure(error)).toBe(kind)
  expect(errorMessageWithCause(error)).toBe(message)
})

// A message inside `error` goes before one beside it. If no known field holds a string, the body
// is returned unchanged.
test.each([
  ['{"error":"plain"}', 'plain'],
  ['{"error":{"message":"inner"},"message":"outer"}', 'inner'],
  ['{"error":{"code":1},"detail":"told here"}', 'told here'],
  ['{"errors":[]}', '{"errors":[]}'],
  ['<html>', '<html>'],
])('the error message in %s is "%s"', (body, message) =>
  expect(extractProviderErrorMessage(body)).toBe(message),
)

// The first key is found although the caller passes it with spaces around it. "tiny" stays,
// because secrets shorter than six characters are ignored: replacing them could garble ordinary
// words. The other two are recognised by their form alone.
test('keys are removed from texts, both known ones and anything that looks like a key', () => {
  expect(
    redactSecrets('key my.own.key, sk-proj_12345678, Bearer abcd.efgh, tiny', [' my.own.key ', 'tiny']),
  ).toBe('key [redacted], sk-[redacted], Bearer [redacted], tiny')
  // Here the key is removed before the text is cut to 300 characters. In the opposite order, a key
  // at the cut could lose its end and no longer be recognised.
  const failure = probeFailure('unauthorized', {
    status: 401,
    detail: ` wrong\n key: my.own.key ${'x'.repeat(400)}`,
    secrets: ['my.own.key'],
  })
  expect(failure).toMatchObject({ ok: false, reason: 'unauthorized', status: 401 })
  expect(failure.detail).toMatch(/^wrong key: \[redacted\] x+$/)
  expect(failure.detail).toHaveLength(300)
  // A detail that is blank after trimming is left out, as is a missing status.
  expect(probeFailure('network', { detail: ' ' })).toEqual({ ok: false, reason: 'network' })
})
