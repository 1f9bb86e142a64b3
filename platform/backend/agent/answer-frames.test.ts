import { expect, test } from 'vitest'
import { AnswerFrames } from './answer-frames'

type Delta = { reasoning_content?: string; content?: string; tool_calls?: object[] }

/** Returns the thoughts, the text and the tool calls of an answer that arrives in these pieces. */
function read(deltas: object[]) {
  const frames = new AnswerFrames()
  const choices = [...deltas.map(delta => ({ delta })), { delta: {}, finish_reason: 'stop' }]
  const taken = choices.map(choice => {
    const frame = frames.take(JSON.stringify({ choices: [choice] })) as { choices: [{ delta: Delta }] }
    return frame.choices[0].delta
  })
  const joined = (name: 'reasoning_content' | 'content') => taken.map(delta => delta[name] ?? '').join('')
  return [joined('reasoning_content'), joined('content'), taken.flatMap(delta => delta.tool_calls ?? [])]
}
const inPieces = (text: string) => [...text].map(content => ({ content }))

test.each<[string, object[], string, string]>([
  ['in the text', inPieces('<think>\nHm, <b>.\n</think>\n\nHello.'), '\nHm, <b>.\n', 'Hello.'],
  ['in a field', [{ reasoning: 'Hm.' }, { content: 'Hello.' }], 'Hm.', 'Hello.'],
  ['in the usual field', [{ reasoning_content: 'Hm.' }, { content: 'Hello.' }], 'Hm.', 'Hello.'],
  ['nowhere', inPieces('<thin> & <think>'), '', '<thin> & <think>'],
  ['without an end', inPieces('<think>Hm </th'), 'Hm </th', ''],
])('thoughts are separated from the text: thoughts %s', (_, deltas, thoughts, text) =>
  expect(read(deltas)).toEqual([thoughts, text, []]),
)

test('tool calls to which a server gives the same number stay separate, and calls without an id get one', () => {
  const call = (index: number, id?: string) => ({ tool_calls: [{ index, id, function: { arguments: '1' } }] })
  const [, , calls] = read([call(0, 'a'), call(0), call(0, 'b'), call(0), call(1), call(1)])
  const rest = { function: { arguments: '1' } }
  expect(calls).toEqual([
    { index: 0, id: 'a', ...rest },
    { index: 0, ...rest },
    { index: 1, id: 'b', ...rest },
    { index: 1, ...rest },
    { index: 2, id: expect.any(String), ...rest },
    { index: 2, ...rest },
  ])
})
