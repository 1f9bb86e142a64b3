/*
 * Tests the due label on both sides of its limits, such as midnight and the seventh day, and the
 * date heading in two languages.
 */
import { expect, test } from 'vitest'
import { formatTodoDateHeading, todoDueLabel } from './due-label'

/**
 * Month 2 is March. This is a local time, like the due times below, which have no zone and are
 * therefore parsed as local.
 */
const NOW = new Date(2026, 2, 10, 10, 0).getTime()

// Days are counted between midnights: March 16 at 23:00 is more than six and a half days away, but
// still counts as six and shows a weekday. Only open to-dos become overdue.
test.each([
  ['today at 9, open', '2026-03-10T09:00', 'open', { kind: 'overdue', label: '09:00' }],
  ['today at 9, done', '2026-03-10T09:00', 'done', { kind: 'today', label: '09:00' }],
  ['just after midnight', '2026-03-10T00:05', 'done', { kind: 'today', label: '00:05' }],
  ['today at 23', '2026-03-10T23:00', 'open', { kind: 'today', label: '23:00' }],
  ['yesterday, open', '2026-03-09T23:30', 'open', { kind: 'overdue', label: 'Mar 9' }],
  ['yesterday, done', '2026-03-09T23:30', 'done', { kind: 'date', label: 'Mar 9' }],
  ['tomorrow', '2026-03-11T00:00', 'open', { kind: 'tomorrow' }],
  ['in two days', '2026-03-12T00:00', 'open', { kind: 'weekday', label: 'Thu' }],
  ['in six days', '2026-03-16T23:00', 'open', { kind: 'weekday', label: 'Mon' }],
  ['in a week', '2026-03-17T00:00', 'open', { kind: 'date', label: 'Mar 17' }],
] as const)('%s', (_, due, state, label) => {
  expect(todoDueLabel(new Date(due).toISOString(), state, NOW, 'en-US')).toEqual(label)
})

test('a to-do without a valid time has no label', () => {
  expect(todoDueLabel(null, 'open', NOW, 'en-US')).toEqual({ kind: 'none' })
  expect(todoDueLabel('soon', 'open', NOW, 'en-US')).toEqual({ kind: 'none' })
})

test('the date in the heading follows the language', () => {
  expect(formatTodoDateHeading(new Date(NOW), 'zh-CN')).toBe('3月10日 星期二')
  expect(formatTodoDateHeading(new Date(NOW), 'en-US')).toBe('Tuesday, March 10')
})
