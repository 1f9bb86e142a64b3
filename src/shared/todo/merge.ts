import { type HelpDoTodo, TODO_COMPARED_FIELDS, type TodoEdits, withTodoState } from './records'

/** The fields of a to-do that differ from its base, or from the other copy; without a base all of them. */
export function diffTodoFields(todo: HelpDoTodo, base?: HelpDoTodo, other?: HelpDoTodo): TodoEdits {
  const edited = TODO_COMPARED_FIELDS.filter(
    field => !base || todo[field] !== base[field] || (other && todo[field] !== other[field]),
  )
  return Object.fromEntries(edited.map(field => [field, todo[field]]))
}

export function applyTodoEdits(todo: HelpDoTodo, edits: TodoEdits, updatedAt: string): HelpDoTodo {
  const edited = { ...todo, ...edits, updated_at: updatedAt }
  return withTodoState(edited, edited.state)
}

/**
 * Lays the local edits over the service's copy. Null when that has something of its own in an edited field: neither
 * what the edit started from, nor what stands here, nor what was sent.
 */
export function mergeTodoThreeWay(
  local: HelpDoTodo,
  base: HelpDoTodo,
  remote: HelpDoTodo,
  sent: HelpDoTodo,
): HelpDoTodo | null {
  const edits = diffTodoFields(local, base, sent)
  const agrees = TODO_COMPARED_FIELDS.every(
    field => !(field in edits) || [base, local, sent].some(known => known[field] === remote[field]),
  )
  return agrees ? applyTodoEdits(remote, edits, local.updated_at) : null
}
