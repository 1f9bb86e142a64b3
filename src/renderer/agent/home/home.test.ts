/*
 * Checks when the home page shows a conversation rather than its start screen, and that the daily
 * placeholder is stable within a day yet varies over a month.
 */
import { expect, test } from 'vitest'
import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import type { AgentConversationState } from '../conversation/controller'
import { pickDailyPlaceholder } from './daily-placeholder'
import { type HomePlace, showsConversation } from './shows-conversation'

/**
 * The casts let these samples carry just the fields given here. Code under test that reads another
 * field gets undefined.
 */
const question = { role: 'interaction', status: 'pending' } as HomeAgentTimelineItem
const answered = { role: 'interaction', status: 'answered' } as HomeAgentTimelineItem
const nothingOpen = { activeConversationId: null, record: null, sending: false } as AgentConversationState
const open = (...items: HomeAgentTimelineItem[]): AgentConversationState => ({
  ...nothingOpen,
  activeConversationId: 'c',
  record: { items } as HomeAgentConversationRecord,
})

// The last two cases differ in one item: the pending question is what overrides the wish for a new
// conversation.
test.each<[string, HomePlace, AgentConversationState, boolean]>([
  ['at the start, with nothing open', 'start', nothingOpen, false],
  ['at the start, while one goes on', 'start', open(), true],
  ['with a message that was just sent', 'start', { ...nothingOpen, sending: true }, true],
  ['with one picked from the list, before it has come', 'conversation', nothingOpen, true],
  ['after asking for a new one, while another goes on', 'new', open(answered), false],
  ['after asking for a new one, when another asks something', 'new', open(answered, question), true],
])('whether the home page shows the conversation: %s', (_, place, agent, isShown) =>
  expect(showsConversation(place, agent)).toBe(isShown),
)

test('the placeholder is the same from midnight to midnight', () => {
  // Month 0 is January, and the hours are local time, as in the function tested.
  const at = (day: number, hour: number) => pickDailyPlaceholder(new Date(2026, 0, day, hour))
  expect(at(3, 0)).toBe(at(3, 23))
  // The noons of 31 days have to bring up all 4 placeholders. The number follows the length of the
  // list, so adding a text means changing it here.
  const month = Array.from({ length: 31 }, (_, index) => at(index + 1, 12))
  expect(new Set(month).size).toBe(4)
})
