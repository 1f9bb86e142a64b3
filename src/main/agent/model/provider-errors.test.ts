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
])('an answer with %i and "%s" means %s', (status, body, meaning) =>
  expect(classifyProviderHttpError(status, body)).toBe(meaning),
)

test.each([
  ['429 slow down', 'byok_rate_limited'],
  ['Incorrect API key', 'byok_unauthorized'],
  ['connect ECONNREFUSED 203.0.113.7:443', 'byok_network'],
  ['The request timed out', 'byok_network'],
  ['Something else', 'byok_provider_error'],
])('"%s" is told as %s', (text, code) => expect(classifyByokError(text)).toBe(code))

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

test.each([
  ['{"error":"plain"}', 'plain'],
  ['{"error":{"message":"inner"},"message":"outer"}', 'inner'],
  ['{"error":{"code":1},"detail":"told here"}', 'told here'],
  ['{"errors":[]}', '{"errors":[]}'],
  ['<html>', '<html>'],
])('%s says "%s"', (body, message) => expect(extractProviderErrorMessage(body)).toBe(message))

test('no key stays in a text, whether it is known or only looks like one', () => {
  expect(
    redactSecrets('key my.own.key, sk-proj_12345678, Bearer abcd.efgh, tiny', [' my.own.key ', 'tiny']),
  ).toBe('key [redacted], sk-[redacted], Bearer [redacted], tiny')
  const failure = probeFailure('unauthorized', {
    status: 401,
    detail: ` wrong\n key: my.own.key ${'x'.repeat(400)}`,
    secrets: ['my.own.key'],
  })
  expect(failure).toMatchObject({ ok: false, reason: 'unauthorized', status: 401 })
  expect(failure.detail).toMatch(/^wrong key: \[redacted\] x+$/)
  expect(failure.detail).toHaveLength(300)
  expect(probeFailure('network', { detail: ' ' })).toEqual({ ok: false, reason: 'network' })
})
