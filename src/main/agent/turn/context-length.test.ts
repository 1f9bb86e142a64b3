/*
 * Checks how `fitContext` shortens a conversation: not at all, then by cutting tool results, then
 * by leaving out messages. The long texts repeat one wide character, which is estimated as one
 * token, so the limits can be compared directly with the lengths.
 */
import type { ModelMessage } from 'ai'
import { expect, test } from 'vitest'
import { fitContext } from './context-length'

const user = (content: string): ModelMessage => ({ role: 'user', content })
const assistant = (content: string): ModelMessage => ({ role: 'assistant', content })
const call = (id: string): ModelMessage => ({
  role: 'assistant',
  content: [{ type: 'tool-call', toolCallId: id, toolName: 'read', input: {} }],
})
const result = (id: string, value: string): ModelMessage => ({
  role: 'tool',
  content: [{ type: 'tool-result', toolCallId: id, toolName: 'read', output: { type: 'text', value } }],
})

/** The role of each message, and the number of characters that are left of its long text. */
const outline = (messages: ModelMessage[]) =>
  messages.map(({ role, content }) => `${role} ${JSON.stringify(content).split('长').length - 1}`)

test('a conversation that fits is sent to the model unchanged', () => {
  const earlier = [user('Hi'), assistant('Hi!')]
  const current = [user('Read'), call('1'), result('1', 'text')]
  expect(fitContext(earlier, current)).toEqual([...earlier, ...current])
})

test('the oldest tool results are cut first, and only as far as needed', () => {
  const current = [
    user('Read'),
    call('1'),
    result('1', '长'.repeat(3000)),
    call('2'),
    result('2', '长'.repeat(3000)),
    call('3'),
    result('3', '长'.repeat(3000)),
  ]
  // The total is a little over 9000, so just over 3000 must go. The first result drops to the
  // minimum of 500, which frees 2500. The second gives up the remainder, and the newest stays
  // whole.
  expect(outline(fitContext([user('Hi'), assistant('Hi!')], current, 6000))).toEqual([
    'user 0',
    'assistant 0',
    'user 0',
    'assistant 0',
    'tool 500',
    'assistant 0',
    expect.stringMatching(/^tool 2\d\d\d$/),
    'assistant 0',
    'tool 3000',
  ])
})

test('if shorter tool results aren’t enough, the oldest messages are left out with their answers, but never the user’s current ones', () => {
  const long = '长'.repeat(1000)
  const earlier = [user(long), assistant('1'), user(long), assistant('2')]
  // About 3005 tokens exceed 2500 by 505. Dropping the first question is enough, but its answer
  // "1" goes with it.
  expect(fitContext(earlier, [user(long)], 2500)).toEqual([user(long), assistant('2'), user(long)])
  expect(fitContext(earlier, [user(long)], 500)).toEqual([user(long)])

  const current = [user(long), call('1'), result('1', 'a'), user('Also'), call('2'), result('2', 'b')]
  // The call and result "1" go although they belong to the current turn. What remains may exceed
  // the limit.
  expect(fitContext(earlier, current, 500)).toEqual([user(long), user('Also'), call('2'), result('2', 'b')])
})
