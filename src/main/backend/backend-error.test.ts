import { expect, test } from 'vitest'
import { parseBackendError } from './backend-error'

const short = [{ loc: ['body', 'password'], msg: 'too short' }]

test.each([
  ['a code without a message', { error: { code: 'email_not_verified' } }, 'email_not_verified', ''],
  [
    'the first invalid field',
    { error: { code: 'validation_error', message: 'no', details: short } },
    'validation_error:password',
    'too short',
  ],
  ['invalid fields of the old form', { detail: short }, 'validation_error:password', 'too short'],
  ['an object of the old form', { detail: { code: 'x', message: 'why' } }, 'x', 'why'],
  ['a text of the old form', { detail: 'gone' }, 'gone', 'gone'],
  ['another object', { status: 'bad' }, 'unknown', '{"status":"bad"}'],
  ['a number', 5, 'unknown', '5'],
  ['nothing', null, 'unknown', 'Bad Gateway'],
])('code and message are read from an error response with %s', async (_, body, code, message) => {
  const response = new Response(JSON.stringify(body), { status: 502, statusText: 'Bad Gateway' })
  expect(await parseBackendError(response)).toMatchObject({ code, message, httpStatus: 502 })
})

test('the error page of a proxy is reported by its HTTP status, and details are passed on', async () => {
  const page = new Response('<html>', { status: 502, statusText: 'Bad Gateway' })
  expect(await parseBackendError(page)).toEqual({ code: 'unknown', message: 'Bad Gateway', httpStatus: 502 })
  const limited = Response.json(
    { error: { code: 'rate_limited', details: { retry_after_sec: 2 } } },
    { status: 429 },
  )
  expect((await parseBackendError(limited)).details).toEqual({ retry_after_sec: 2 })
})
