/*
 * Checks that a known code decides the text, and that the message matters only for codes without
 * an entry.
 */
import { expect, test } from 'vitest'
import { translateUiText, type UiTextParams } from '#shared/i18n/translate'
import { agentErrorMessage } from './error-messages'

test.each([
  ['rate_limited', 'fetch failed', '请求太频繁，请稍后再试。'],
  ['unknown', 'TypeError: Fetch failed', '网络连接失败，请检查网络后重试。'],
  ['constructor', 'x', '出错了，请重试。'],
])('an error with the code %s and the message %j is shown as %s', (code, message, text) => {
  // The translator returns its key unchanged, so the rows hold the Chinese keys themselves.
  expect(agentErrorMessage({ code, message }, known => known)).toBe(text)
})

test('when a retry is possible only later, the message says from what time', () => {
  // Built from local time parts, where month 0 is January, so the test expects 14:32 in whatever
  // time zone it runs.
  const retryAt = new Date(2026, 0, 1, 14, 32).getTime()
  const error = { code: 'byok_rate_limited', message: 'x', retryAt }
  const inEnglish = (text: string, params?: UiTextParams) => translateUiText('en', text, params)
  expect(agentErrorMessage(error, inEnglish)).toContain('Try again after 14:32.')
})
