import { writeFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { z } from 'zod'
import { failureText } from './failure-text'

test.each<[string, () => unknown, string]>([
  ['a host that can’t be reached', () => fetch('http://127.0.0.1:1'), '请检查你的网络连接'],
  ['an answer that isn’t JSON', () => new Response('<html>').json(), 'fallback'],
  ['an answer of another form', () => z.object({ version: z.string() }).parse({}), 'fallback'],
  ['a full disk', () => writeFile('/dev/full', 'an update'), '磁盘已满'],
])('%s', async (_, fail, text) => {
  const error = await Promise.resolve()
    .then(fail)
    .catch(reason => reason)
  expect(failureText(error, 'fallback')).toBe(text)
})
