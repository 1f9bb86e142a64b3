/*
 * Checks what the to-do schemas accept and how they normalise a record. Small helpers lay fields
 * over one valid example and report only whether parsing succeeded; each row of the first table
 * pairs an accepted input with a refused one. The remaining tests look at parsed values or at the
 * reported issue.
 */
import { expect, test } from 'vitest'
import { helpDoCommandSchema, helpDoPlanSchema, helpDoTodoSchema } from './records'
import { exampleTodo } from './testing/example-todo'

const deletedAt = '2026-05-02T08:00:00.000Z'
const milk = exampleTodo()

const todo = (fields: object) => helpDoTodoSchema.safeParse({ ...milk, ...fields }).success
/**
 * The example supplies `id`, `version` and `updated_at`; fields that a command doesn't know are
 * ignored.
 */
const command = (fields: object) => helpDoCommandSchema.safeParse({ ...milk, ...fields }).success
const edit = (changes: object) => command({ kind: 'update', changes })
const plan = (length: number) => {
  const action = { type: 'create_todo', title: 'Buy milk', notes: '', remind_at: null }
  return helpDoPlanSchema.safeParse({ actions: Array(length).fill(action) }).success
}

// 256 of these emojis are 512 UTF-16 units, so the limit can't be one of `length`. The first
// reminder is exactly the latest allowed time once converted to UTC; the second is a millisecond
// later. The sentence of 4000 letters fits because its outer blanks are trimmed before counting.
test.each([
  ['an emoji counts as one character', todo({ title: '🥛'.repeat(256) }), todo({ title: '🥛'.repeat(257) })],
  ['notes have their limit', todo({ notes: 'n'.repeat(4000) }), todo({ notes: 'n'.repeat(4001) })],
  ['no text holds a NUL', todo({ notes: ' ' }), todo({ notes: '\0' })],
  ['only the service sends a blank title', todo({ title: ' ' }), edit({ title: ' ' })],
  [
    'reminders end with the century',
    edit({ remind_at: '2100-01-01T08:00:00+08:00' }),
    edit({ remind_at: '2100-01-01T00:00:00.001Z' }),
  ],
  [
    'a sentence has its limit',
    command({ kind: 'infer', text: ` ${'t'.repeat(4000)} ` }),
    command({ kind: 'infer', text: 't'.repeat(4001) }),
  ],
  ['an id is no path', command({ kind: 'delete' }), command({ kind: 'delete', id: '../milk' })],
  [
    'a choice names the copy it was made on',
    command({ kind: 'resolve', choice: 'local', local_revision: 1 }),
    command({ kind: 'resolve', choice: 'local' }),
  ],
  ['a plan has its limit', plan(20), plan(21)],
])('%s', (_, accepted, refused) => expect([accepted, refused]).toEqual([true, false]))

test('times with an offset are converted to UTC', () =>
  expect(exampleTodo({ updated_at: '2026-05-01T08:00:00+08:00' }).updated_at).toBe(
    '2026-05-01T00:00:00.000Z',
  ))

// `milk` is already parsed and has the state "open", so `state` must be unset for rows without
// one. Then a deletion time outranks `completed`. A given `state` outranks both: "done" clears the
// deletion time.
test.each([
  [{ completed: true }, { state: 'done', completed: true, deleted_at: null }],
  [
    { completed: true, deleted_at: deletedAt },
    { state: 'deleted', completed: false, deleted_at: deletedAt },
  ],
  [
    { state: 'open', completed: true },
    { state: 'open', completed: false, deleted_at: null },
  ],
  [
    { state: 'done', deleted_at: deletedAt },
    { state: 'done', completed: true, deleted_at: null },
  ],
])('`state`, `completed` and `deleted_at` are made to agree: %j', (fields, expected) =>
  expect(helpDoTodoSchema.parse({ ...milk, state: undefined, ...fields })).toMatchObject(expected),
)

// The schema has to report this before its transform runs, since `withTodoState` would throw a
// plain error instead of adding an issue.
test('a deleted record without its deletion time is refused', () => {
  const { error } = helpDoTodoSchema.safeParse({ ...milk, state: 'deleted' })
  expect(error?.issues).toMatchObject([
    { path: ['deleted_at'], message: 'A deleted task requires its deletion time' },
  ])
})
