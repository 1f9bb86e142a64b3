import type { HelpDoConflict, HelpDoRemote, HelpDoTodo, TodoEdits } from '#shared/todo/records'

/**
 * The change of a to-do that the service hasn't confirmed yet. `base` is the service's copy that the edit or
 * the deletion started from.
 */
export type HelpDoWriteState =
  | { phase: 'synced' }
  | { phase: 'create' }
  | { phase: 'update' | 'delete'; base: HelpDoTodo }
  /** The user deleted the to-do before the service confirmed its creation. */
  | { phase: 'delete_unconfirmed' }
  /**
   * The user's edits or deletion can't be merged with the service's copy: both are kept until the user
   * chooses.
   */
  | { phase: 'conflict'; intent: HelpDoConflict['intent']; remote: HelpDoRemote; edits: TodoEdits }

/** `lastShown` is the time of the last reminder that was shown: it isn't shown again for the same time. */
export type HelpDoReminderState =
  | { phase: 'disabled'; lastShown: string | null }
  | { phase: 'scheduled' | 'shown'; at: string; lastShown: string | null }
  | { phase: 'delivering'; at: string; lastShown: string | null; attempt: string }
  | { phase: 'retry_wait'; at: string; retryAt: string; lastShown: string | null }

/** A change that the service hasn't confirmed, with the to-do as it is now. */
export type HelpDoPendingUpload = { todo: HelpDoTodo; revision: number } & (
  | { operation: 'create' | 'delete_unconfirmed' }
  | { operation: 'update' | 'delete'; base: HelpDoTodo }
)

/**
 * Sent before the deletion of a to-do whose creation wasn't answered. It stores the to-do as completed and
 * without a reminder: a creation that arrives late is refused then.
 */
export interface HelpDoCreationCancellation {
  todo: HelpDoTodo
  revision: number
  operation: 'cancel_create'
}

/**
 * One request to the service. By its ticket the service recognises a repeated request, and the application
 * the answer to it.
 */
export type HelpDoUploadRequest = { ticket: string } & (HelpDoPendingUpload | HelpDoCreationCancellation)

export type HelpDoUploadState =
  | { phase: 'idle' }
  /**
   * The request may have reached the service, so it is repeated unchanged until it is answered. Only the
   * creation of a to-do that the user has deleted meanwhile is replaced by its cancellation.
   */
  | { phase: 'awaiting_ack'; request: HelpDoUploadRequest }

export interface HelpDoTodoRow {
  todo: HelpDoTodo
  write: HelpDoWriteState
  /** Increases with every visible change of the to-do, so that a command for an older copy is recognised. */
  revision: number
  reminder: HelpDoReminderState
  upload: HelpDoUploadState
}

export interface TodoColumns {
  record_json: string
  write_json: string
  local_revision: number
  reminder_json: string
  upload_json: string
}

export function parseTodoRow(row: TodoColumns): HelpDoTodoRow {
  return {
    todo: JSON.parse(row.record_json),
    write: JSON.parse(row.write_json),
    revision: row.local_revision,
    reminder: JSON.parse(row.reminder_json),
    upload: JSON.parse(row.upload_json),
  }
}
