/*
 * Checks how a flat list of items is grouped into turns. Each row has a name, the items and the
 * expected turns, which `shape` shortens to ids so that a row stays readable.
 */
import { expect, test } from 'vitest'
import type { HomeAgentTimelineItem } from '#shared/agent/records'
import { groupAgentTurns } from './turns'

const createdAt = ''
const user = (id: string): HomeAgentTimelineItem => ({ id, createdAt, role: 'user', content: id })
const text = (id: string, content: string, more: { streaming?: true; presentation?: 'intermediate' } = {}) =>
  ({ id, createdAt, role: 'assistant', content, ...more }) satisfies HomeAgentTimelineItem

/**
 * Gives a turn as its id, the joined ids of its trace, the arriving answer and the finished one.
 * So `['u', 'a,c', undefined, 'd']` is a turn with two steps and the finished answer d.
 */
function shape(items: HomeAgentTimelineItem[]) {
  return groupAgentTurns(items).map(({ id, traceItems, streamingFinal, final }) => [
    id,
    traceItems.map(item => item.id).join(),
    streamingFinal?.id,
    final?.id,
  ])
}

// Blank texts count only while they stream: in the last row, b is dropped, but c stays in the
// trace because its words may still come.
test.each([
  [
    'a record may begin in the middle of a turn',
    [text('a', 'x'), user('u')],
    [
      ['pre-a', '', undefined, 'a'],
      ['u', '', undefined, undefined],
    ],
  ],
  [
    'an answer that arrives has no words yet',
    [user('u'), text('a', '', { streaming: true })],
    [['u', '', 'a', undefined]],
  ],
  [
    'a blank answer takes the place of none',
    [user('u'), text('a', 'x'), text('b', ' ')],
    [['u', '', undefined, 'a']],
  ],
  [
    'what was said on the way stands in the trace, if it says anything',
    [
      user('u'),
      text('a', 'x', { presentation: 'intermediate' }),
      text('b', '', { presentation: 'intermediate' }),
      text('c', '', { presentation: 'intermediate', streaming: true }),
      text('d', 'y'),
    ],
    [['u', 'a,c', undefined, 'd']],
  ],
])('%s', (_, items, turns) => expect(shape(items)).toEqual(turns))
