/*
 * Builds a to-do for tests by laying the given fields over fixed ones and parsing the result.
 */
import { type HelpDoTodo, helpDoTodoSchema } from '../records'

/** An open to-do that the back end has confirmed. */
export function exampleTodo(fields: Partial<HelpDoTodo> = {}): HelpDoTodo {
  // `state` is left out, so that `completed: true` alone gives "done". Invalid fields make this
  // throw.
  return helpDoTodoSchema.parse({
    id: 'milk',
    title: 'Buy milk',
    notes: '',
    remind_at: null,
    completed: false,
    is_important: false,
    created_at: '2026-05-01T08:00:00.000Z',
    updated_at: '2026-05-01T08:00:00.000Z',
    deleted_at: null,
    version: 1,
    seq: 1,
    ...fields,
  })
}
