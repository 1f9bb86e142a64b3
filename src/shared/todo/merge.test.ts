/*
 * Checks the three-way merge of to-dos. Each row overrides fields of one example for the local,
 * the sent and the remote copy, while the base stays the bare example; an expected `null` means a
 * conflict.
 */
import { expect, test } from 'vitest'
import { mergeTodoThreeWay } from './merge'
import type { HelpDoTodo } from './records'
import { exampleTodo } from './testing/example-todo'

const edited = '2026-05-03T08:00:00.000Z'

// In the row with "Sent", the local title equals the base again but differs from what was sent, so
// it still counts as an edit and replaces the remote title.
test.each<[string, Partial<HelpDoTodo>, Partial<HelpDoTodo>, Partial<HelpDoTodo>, object | null]>([
  ['different fields', { title: 'Mine' }, {}, { notes: 'Theirs' }, { title: 'Mine', notes: 'Theirs' }],
  ['the same words', { title: 'Oat milk' }, {}, { title: 'Oat milk' }, { title: 'Oat milk' }],
  ['different words', { title: 'Mine' }, {}, { title: 'Theirs' }, null],
  ['an edit that was sent, then taken back', {}, { title: 'Sent' }, { title: 'Sent' }, { title: 'Buy milk' }],
  [
    'done here, renamed there',
    { state: 'done' },
    {},
    { title: 'Theirs' },
    { title: 'Theirs', completed: true },
  ],
])('merging local and remote changes: %s', (_, local, sent, remote, expected) => {
  const merged = mergeTodoThreeWay(
    exampleTodo({ ...local, updated_at: edited }),
    exampleTodo(),
    exampleTodo({ ...remote, version: 2 }),
    exampleTodo(sent),
  )
  // The result builds on the remote copy, hence version 2, but takes the time of the local edit.
  if (expected) expect(merged).toMatchObject({ ...expected, version: 2, updated_at: edited })
  else expect(merged).toBeNull()
})
