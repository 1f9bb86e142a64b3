/*
 * Builds to-dos and page snapshots for tests from fixed defaults that the caller's fields
 * override.
 */
import { type HelpDoSnapshot, type LocalTodo, withTodoState } from '#shared/todo/records'

export function sampleTodo({ local_revision = 1, ...fields }: Partial<LocalTodo> = {}): LocalTodo {
  const todo = {
    ...{ id: 'a', title: 'Call Ada', notes: '', remind_at: null, completed: false, is_important: false },
    ...{ created_at: '2026-01-01T00:00:00.000Z', updated_at: '2026-01-01T00:00:00.000Z' },
    ...{ deleted_at: null, version: 1, seq: 1 },
    ...fields,
  }
  // `withTodoState` gets the state separately, 'open' unless given. `local_revision` is spread
  // last, so it is 1 unless the caller passes one.
  return { ...withTodoState(todo, fields.state ?? 'open'), local_revision }
}

export function sampleTodos(members: Partial<HelpDoSnapshot> = {}): HelpDoSnapshot {
  return { status: 'ready', draft: null, todos: [], pending: 0, conflicts: [], ...members }
}
