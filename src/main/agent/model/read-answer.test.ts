import { expect, test } from 'vitest'
import { createConversationApi } from '../conversations/conversation-api'

test.each([
  [Response.json({ error: { code: 'gone', message: 'Gone.' } }, { status: 410 }), 'gone', 'Gone.'],
  [Response.json({ error: { code: 'gone' } }, { status: 410 }), 'gone', 'HTTP 410'],
  [new Response('<html>', { status: 502, statusText: 'Bad Gateway' }), 'unknown', 'HTTP 502'],
])('a refusal tells its code and message as far as it has them', async (response, code, message) => {
  const { status: httpStatus } = response
  await expect(createConversationApi(async () => response).list()).rejects.toMatchObject({
    code,
    message,
    httpStatus,
  })
})
