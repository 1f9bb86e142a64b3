/*
 * Checks how to-dos are split, sorted and counted for each tab, and which reason an empty tab
 * gives. Both tests share one list, whose input order differs from the expected order, so a
 * missing sort shows up.
 */
import { expect, test } from 'vitest'
import { sampleTodo } from './testing/sample-todos'
import { buildTodoSections } from './todo-sections'

const at = (hour: string) => `2026-06-02T${hour}:00:00.000Z`
/**
 * Keep the four open to-dos before the three completed ones: the slices in the last test depend on
 * it. 'done-b' and 'done-a' both keep the default `updated_at`, so only their ids decide between
 * them.
 */
const todos = [
  sampleTodo({ id: 'plain', created_at: at('01') }),
  sampleTodo({ id: 'newer', created_at: at('02') }),
  sampleTodo({ id: 'at-9', remind_at: at('09') }),
  sampleTodo({ id: 'at-8', remind_at: at('08') }),
  sampleTodo({ id: 'done-b', state: 'done' }),
  sampleTodo({ id: 'done-a', state: 'done' }),
  sampleTodo({ id: 'done-last', state: 'done', updated_at: at('03') }),
]
const ids = (listed: { id: string }[]) => listed.map(({ id }) => id)
const ACTIVE = ['at-8', 'at-9', 'newer', 'plain']
const DONE = ['done-last', 'done-a', 'done-b']

test('open to-dos are sorted by their reminders, and completed ones with the latest first', () => {
  const { counts, sections } = buildTodoSections(todos, 'all', 'loaded')
  expect(counts).toEqual({ all: 7, active: 4, done: 3 })
  // The check of `kind` narrows the union for TypeScript. With a wrong kind the expression is
  // `false`, which fails the comparison.
  expect(sections.kind === 'all' && [ids(sections.active), ids(sections.done)]).toEqual([ACTIVE, DONE])
  for (const [tab, expected] of [
    ['active', ACTIVE],
    ['done', DONE],
  ] as const) {
    const { sections: own } = buildTodoSections(todos, tab, 'loaded')
    expect(own.kind === tab && ids(own.items)).toEqual(expected)
  }
})

test('an empty tab says why', () => {
  const reason = (...args: Parameters<typeof buildTodoSections>) => buildTodoSections(...args).sections
  expect(reason([], 'done', 'loading')).toEqual({ kind: 'empty', reason: 'loading' })
  expect(reason([], 'all', 'loaded')).toEqual({ kind: 'empty', reason: 'empty_all' })
  // The first to-do is open, so the 'done' tab is empty although the list isn't. From index 4 on
  // all are completed, which empties the 'active' tab.
  expect(reason(todos.slice(0, 1), 'done', 'loaded')).toEqual({ kind: 'empty', reason: 'empty_done' })
  expect(reason(todos.slice(4), 'active', 'loaded')).toEqual({ kind: 'empty', reason: 'empty_active' })
})
