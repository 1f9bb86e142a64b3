import { expect, test } from 'vitest'
import { parseRuntimeError } from './runtime-error'

const nothingSaid = 'No effective speech content was detected in the transcript.'

test.each([
  [
    'failed: {"error":{"code":"device_busy","message":"In use"}} (timeout)',
    { code: 'device_busy', message: 'In use' },
  ],
  ['it ended by upstream_timeout', { code: 'upstream_timeout', message: 'it ended by upstream_timeout' }],
  ['timeout', { code: 'timeout', message: 'timeout' }],
  [
    `{"code":"other","message":"${nothingSaid}"}`,
    { code: 'polish_no_effective_content', category: 'config' },
  ],
  ['fetch failed', {}],
  [null, {}],
])('the code and message of a failure are read from %j', (text, error) => {
  const { code, ...told } = parseRuntimeError(text)
  expect({ code, ...told }).toMatchObject(error)
  if (!('code' in error)) expect(code).toBeUndefined()
})
