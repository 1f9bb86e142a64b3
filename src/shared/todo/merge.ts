import { type HelpDoTodo, TODO_COMPARED_FIELDS, type TodoEdits, withTodoState } from './records'

/** Returns the fields of a to-do that differ from `base`, or from `other`; without `base`, all fields. */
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
 * Applies the local edits to the back end's copy of a to-do. Returns `null` on a conflict: when an edited
 * field has a value there that is neither the one before the edit, nor the local one, nor the one that was
 * sent.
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
