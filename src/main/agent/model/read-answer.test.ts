/*
 * Passes canned error responses through the conversation API's list call and checks the code,
 * message and HTTP status of the error it rejects with.
 */
import { expect, test } from 'vitest'
import { createConversationApi } from '../conversations/conversation-api'

// In the last row the body isn't JSON, so both defaults apply.
test.each([
  [Response.json({ error: { code: 'gone', message: 'Gone.' } }, { status: 410 }), 'gone', 'Gone.'],
  [Response.json({ error: { code: 'gone' } }, { status: 410 }), 'gone', 'HTTP 410'],
  [new Response('<html>', { status: 502, statusText: 'Bad Gateway' }), 'unknown', 'HTTP 502'],
])(
  'an error response is thrown with its code and message, or with defaults where they are missing',
  async (response, code, message) => {
    const { status: httpStatus } = response
    await expect(createConversationApi(async () => response).list()).rejects.toMatchObject({
      code,
      message,
      httpStatus,
    })
  },
)
