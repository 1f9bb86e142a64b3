import { expect, test } from 'vitest'
import { readSessionIdClaim } from './token-claims'

const payload = (claims: unknown) => Buffer.from(JSON.stringify(claims)).toString('base64url')

test.each([
  [`a.${payload({ session_id: '会话-1' })}.c`, '会话-1'],
  [`a.${payload({ session_id: '' })}.c`, null],
  [`a.${payload({ session_id: 7 })}.c`, null],
  [`a.${payload(null)}.c`, null],
  [`a.${payload({ session_id: 'x' })}`, null],
  ['a.b.c', null],
])('the session id in %s is %s', (token, session) => expect(readSessionIdClaim(token)).toBe(session))
