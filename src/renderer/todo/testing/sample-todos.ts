/*
 * Builds local to-dos by adding a `local_revision`, 1 unless given, to the shared example, and
 * ready snapshots whose members a test can replace.
 */
import type { HelpDoSnapshot, LocalTodo } from '#shared/todo/records'
import { exampleTodo } from '#shared/todo/testing/example-todo'

export function sampleTodo({ local_revision = 1, ...fields }: Partial<LocalTodo> = {}): LocalTodo {
  return { ...exampleTodo(fields), local_revision }
}

export function sampleTodos(members: Partial<HelpDoSnapshot> = {}): HelpDoSnapshot {
  return { status: 'ready', draft: null, todos: [], pending: 0, conflicts: [], ...members }
}
