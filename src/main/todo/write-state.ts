import type { HelpDoPendingUpload, HelpDoTodoRow, HelpDoWriteState } from './rows'

/**
 * Returns the write state after an edit or a deletion by the user. `null` when the to-do is deleted or in
 * conflict, and can't be changed.
 */
export function nextWritePhase(
  { todo, write }: HelpDoTodoRow,
  kind: 'update' | 'delete',
): HelpDoWriteState | null {
  if (todo.state === 'deleted') return null
  switch (write.phase) {
    case 'synced':
      return { phase: kind, base: todo }
    case 'create':
      return { phase: kind === 'update' ? 'create' : 'delete_unconfirmed' }
    case 'update':
      return { phase: kind, base: write.base }
    default:
      return null
  }
}

export function pendingUploadOf({ todo, write, revision }: HelpDoTodoRow): HelpDoPendingUpload | null {
  switch (write.phase) {
    case 'create':
    case 'delete_unconfirmed':
      return { todo, revision, operation: write.phase }
    case 'update':
    case 'delete':
      return { todo, revision, operation: write.phase, base: write.base }
    default:
      return null
  }
}
