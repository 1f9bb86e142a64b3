import { randomUUID } from 'node:crypto'
import { applyTodoEdits, diffTodoFields, mergeTodoThreeWay } from '#shared/todo/merge'
import {
  type HelpDoCommand,
  type HelpDoRemote,
  type HelpDoTodo,
  sameTodoContent,
  withTodoState,
} from '#shared/todo/records'
import type {
  HelpDoCreationCancellation,
  HelpDoPendingUpload,
  HelpDoTodoRow,
  HelpDoUploadRequest,
  HelpDoUploadState,
} from './rows'
import { StoredTodos } from './stored-todos'
import { pendingUploadOf } from './write-state'

const SYNCED = { phase: 'synced' } as const

/**
 * Synchronises to-dos with the service. The user never has to wait for it: a request is stored with its to-do
 * until it is answered, and the answer is merged with the edits that were made meanwhile.
 */
export class TodoSync extends StoredTodos {
  /**
   * Returns the request to send for a to-do, `null` when nothing has to be sent. An unanswered request is
   * returned again, but an unanswered creation is cancelled when the user has deleted the to-do.
   */
  claimUpload(owner: string, id: string): HelpDoUploadRequest | null {
    return this.inTransaction(() => {
      const row = this.get(owner, id)
      if (!row) return null
      const { upload } = row
      let next: HelpDoPendingUpload | HelpDoCreationCancellation | null
      if (upload.phase === 'idle') next = pendingUploadOf(row)
      else if (isOvertakenCreation(row, upload.request)) next = cancellationOf(upload.request, row)
      else return upload.request
      if (!next) return null
      const request: HelpDoUploadRequest = { ...next, ticket: randomUUID() }
      this.saveUpload(owner, id, { phase: 'awaiting_ack', request })
      return request
    })
  }

  /** Returns the to-do's row if it still waits for the answer to exactly this request. */
  awaiting(owner: string, request: HelpDoUploadRequest): HelpDoTodoRow | undefined {
    const row = this.get(owner, request.todo.id)
    const isAwaited = row?.upload.phase === 'awaiting_ack' && row.upload.request.ticket === request.ticket
    return isAwaited ? row : undefined
  }

  /** Handles the service's confirmation of a request. `todo` is the copy that the service has now. */
  acknowledge(owner: string, request: HelpDoUploadRequest, todo: HelpDoTodo): void {
    const row = this.awaiting(owner, request)
    if (!row) return
    const remote: HelpDoRemote = { kind: 'record', todo }
    const isDeletedThere = todo.state === 'deleted'
    const { phase } = row.write
    if (request.operation === 'cancel_create' && todo.version > 1 && !isDeletedThere) {
      this.conflict(owner, request, remote, false)
    } else if (row.revision === request.revision && phase === request.operation) {
      this.remote(owner, remote, row)
    } else if (isDeletedThere) {
      this.conflict(owner, request, remote, false)
    } else if (phase === 'delete' || phase === 'delete_unconfirmed') {
      const { version, seq } = todo
      this.store(owner, { ...row.todo, version, seq }, { phase: 'delete', base: todo }, row)
    } else {
      const edits = diffTodoFields(row.todo, request.todo)
      if (Object.keys(edits).length === 0) this.remote(owner, remote, row)
      else {
        const edited = applyTodoEdits(todo, edits, row.todo.updated_at)
        this.store(owner, edited, { phase: 'update', base: todo }, row)
      }
    }
  }

  /**
   * Called when the service has another copy than the request expected. Merges it with the user's edits, or
   * leaves the choice to the user. Returns true when there is something new to send.
   */
  conflict(owner: string, request: HelpDoUploadRequest, remote: HelpDoRemote, merge: boolean): boolean {
    const row = this.awaiting(owner, request)
    const pending = row && pendingUploadOf(row)
    if (!row || !pending) return false
    const isDeletion = pending.operation === 'delete' || pending.operation === 'delete_unconfirmed'
    const live = liveTodoOf(remote)
    if (isDeletion && !live) {
      this.remote(owner, remote, row)
      return false
    }
    const ownCreation = ownCreationIn(remote, request)
    if (isDeletion && ownCreation?.version === 1) {
      this.acknowledge(owner, request, ownCreation)
      return true
    }
    const base =
      pending.operation === 'update'
        ? pending.base
        : pending.operation === 'create' && ownCreation && ownCreation.version > 1
          ? request.todo
          : undefined
    const merged = merge && base && live && mergeTodoThreeWay(row.todo, base, live, request.todo)
    if (merged) {
      const hasNews = !sameTodoContent(merged, live)
      if (hasNews) this.store(owner, merged, { phase: 'update', base: live }, row)
      else this.remote(owner, remote, row)
      return hasNews
    }
    const intent = isDeletion ? 'delete' : 'update'
    const edits = isDeletion ? {} : diffTodoFields(row.todo, base, request.todo)
    this.store(owner, row.todo, { phase: 'conflict', intent, remote, edits }, row)
    return false
  }

  /**
   * Handles the service's final refusal of a request. Returns "revised" when there may be something newer to
   * send.
   */
  rejectUpload(owner: string, request: HelpDoUploadRequest): 'revised' | 'unchanged' {
    const row = this.awaiting(owner, request)
    if (!row) return 'revised'
    // Keep the request that cancels the to-do's creation: a late creation could bring the to-do back.
    if (request.operation === 'cancel_create') return 'unchanged'
    this.saveUpload(owner, request.todo.id, { phase: 'idle' })
    const isSame = row.revision === request.revision && row.write.phase === request.operation
    return isSame ? 'unchanged' : 'revised'
  }

  /**
   * Stores changes from the service, and the position at which the next page of them begins. Skips to-dos
   * with pending edits: the answer to their upload brings the change.
   */
  applyPage(owner: string, todos: HelpDoTodo[], cursor: number): void {
    this.inTransaction(() => {
      for (const todo of todos) this.applyChange(owner, todo)
      this.resolveDb().prepare('UPDATE help_do_accounts SET cursor = ? WHERE owner = ?').run(cursor, owner)
    })
  }

  /** Carries out the user's choice in a conflict. Returns false when the user made it on an older copy. */
  resolve(owner: string, command: Extract<HelpDoCommand, { kind: 'resolve' }>): boolean {
    return this.inTransaction(() => {
      const row = this.get(owner, command.id)
      if (row?.revision !== command.local_revision || row.write.phase !== 'conflict') return false
      const { intent, remote, edits } = row.write
      const live = liveTodoOf(remote)
      if (command.choice === 'local' && live) {
        const { deleted_at, updated_at } = row.todo
        const chosen =
          intent === 'delete'
            ? withTodoState({ ...live, deleted_at, updated_at }, 'deleted')
            : applyTodoEdits(live, edits, updated_at)
        this.store(owner, chosen, { phase: intent, base: live }, row)
        return true
      }
      this.remote(owner, remote, row)
      if (command.choice === 'local' && intent === 'update') {
        const again = { ...row.todo, id: randomUUID(), version: 0, seq: 0 }
        // The old row is passed so that the new to-do takes over its reminder: one that was shown isn't shown
        // again.
        this.store(owner, again, { phase: 'create' }, row)
      }
      return true
    })
  }

  private applyChange(owner: string, todo: HelpDoTodo): void {
    const row = this.get(owner, todo.id)
    if (!row) {
      this.store(owner, todo, SYNCED)
    } else if (row.write.phase === 'conflict') {
      const { remote } = row.write
      if (remote.kind === 'record' && remote.todo.seq >= todo.seq) return
      this.store(owner, row.todo, { ...row.write, remote: { kind: 'record', todo } }, row)
    } else if (row.write.phase === 'synced' && todo.seq > row.todo.seq) {
      this.store(owner, todo, SYNCED, row)
    }
  }

  private saveUpload(owner: string, id: string, upload: HelpDoUploadState): void {
    this.resolveDb()
      .prepare('UPDATE help_do_todos SET upload_json = ? WHERE owner = ? AND id = ?')
      .run(JSON.stringify(upload), owner, id)
  }
}

/** Whether the user deleted the to-do before its creation was answered. */
function isOvertakenCreation(row: HelpDoTodoRow, request: HelpDoUploadRequest): boolean {
  return request.operation === 'create' && row.write.phase === 'delete_unconfirmed'
}

function cancellationOf(
  { todo }: HelpDoUploadRequest,
  { revision }: HelpDoTodoRow,
): HelpDoCreationCancellation {
  return { todo: withTodoState({ ...todo, remind_at: null }, 'done'), revision, operation: 'cancel_create' }
}

function liveTodoOf(remote: HelpDoRemote): HelpDoTodo | null {
  return remote.kind === 'record' && remote.todo.state !== 'deleted' ? remote.todo : null
}

/** Returns the service's copy if it was created by this request, or by an earlier one for the same to-do. */
function ownCreationIn(
  remote: HelpDoRemote,
  { operation, todo }: HelpDoUploadRequest,
): HelpDoTodo | undefined {
  if ((operation !== 'create' && operation !== 'cancel_create') || remote.kind === 'missing') return undefined
  const isOwn = Date.parse(remote.todo.created_at) === Date.parse(todo.created_at)
  return isOwn ? remote.todo : undefined
}
