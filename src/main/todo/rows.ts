import type { HelpDoConflict, HelpDoRemote, HelpDoTodo, TodoEdits } from '#shared/todo/records'

/** What the service hasn't confirmed. `base` is its copy that the edit or the deletion started from. */
export type HelpDoWriteState =
  | { phase: 'synced' }
  | { phase: 'create' }
  | { phase: 'update' | 'delete'; base: HelpDoTodo }
  /** Deleted before the service confirmed that it was made. */
  | { phase: 'delete_unconfirmed' }
  /** The edits can't be laid over the service's copy: both are kept until the user chooses. */
  | { phase: 'conflict'; intent: HelpDoConflict['intent']; remote: HelpDoRemote; edits: TodoEdits }

/** `lastShown` is the time of the last reminder that was shown: it isn't shown again for the same time. */
export type HelpDoReminderState =
  | { phase: 'disabled'; lastShown: string | null }
  | { phase: 'scheduled' | 'shown'; at: string; lastShown: string | null }
  | { phase: 'delivering'; at: string; lastShown: string | null; attempt: string }
  | { phase: 'retry_wait'; at: string; retryAt: string; lastShown: string | null }

/** What the service is to hear of a to-do as it stands. */
export type HelpDoPendingUpload = { todo: HelpDoTodo; revision: number } & (
  | { operation: 'create' | 'delete_unconfirmed' }
  | { operation: 'update' | 'delete'; base: HelpDoTodo }
)

/** Sent ahead of a deletion: a creation that arrives late finds a completed to-do that reminds of nothing. */
export interface HelpDoCreationCancellation {
  todo: HelpDoTodo
  revision: number
  operation: 'cancel_create'
}

/** One request to the service. Its ticket tells the service that it comes again, and us which one was answered. */
export type HelpDoUploadRequest = { ticket: string } & (HelpDoPendingUpload | HelpDoCreationCancellation)

export type HelpDoUploadState =
  | { phase: 'idle' }
  /** The request may have reached the service: it stays as it is until it is answered. */
  | { phase: 'awaiting_ack'; request: HelpDoUploadRequest }

export interface HelpDoTodoRow {
  todo: HelpDoTodo
  write: HelpDoWriteState
  /** Moves with every change that a user could see, so that a command for an older copy is recognised. */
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
