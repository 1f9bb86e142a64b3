import { randomUUID } from 'node:crypto'
import { LATEST_REMINDER } from '#shared/todo/limits'
import {
  type HelpDoCommand,
  type HelpDoPlan,
  type HelpDoSnapshot,
  type HelpDoTodo,
  withTodoState,
} from '#shared/todo/records'
import type { RunningInference } from './account-store'
import type { HelpDoPendingUpload, HelpDoReminderState, HelpDoTodoRow } from './rows'
import { TodoSync } from './sync'
import { nextWritePhase, pendingUploadOf } from './write-state'

const REMINDER_RETRY_MS = 60_000

type EditCommand = Extract<HelpDoCommand, { kind: 'update' | 'delete' }>

/**
 * Stores the to-dos of each owner. Every edit is in the database at once, and pending until the service has
 * accepted it.
 */
export class HelpDoTodoStore extends TodoSync {
  /** Returns what the to-do page shows. `status` is the result of the last synchronisation. */
  snapshot(owner: string, status: 'ready' | 'offline' | 'error'): HelpDoSnapshot {
    const { inference } = this.accounts.read(owner)
    const draft = inference.phase === 'idle' ? null : inference.request.text
    const snapshot: HelpDoSnapshot = { status, draft, todos: [], pending: 0, conflicts: [] }
    const rows = this.select(
      owner,
      "NOT (write_phase = 'synced' AND json_extract(record_json, '$.state') = 'deleted')",
    )
    for (const row of rows) {
      const local = { ...row.todo, local_revision: row.revision }
      const { write } = row
      if (write.phase === 'conflict') {
        snapshot.conflicts.push({ local, intent: write.intent, remote: write.remote })
      } else if (pendingUploadOf(row)) snapshot.pending++
      if (local.state !== 'deleted') snapshot.todos.push(local)
    }
    if (snapshot.conflicts.length > 0 && status === 'ready') snapshot.status = 'conflict'
    return snapshot
  }

  /**
   * Creates the to-dos that the service has made from a sentence. Returns false when the request for them is
   * no longer the current one.
   */
  applyPlan(owner: string, running: RunningInference, { actions }: HelpDoPlan): boolean {
    return this.inTransaction(() => {
      if (!this.accounts.finish(owner, running, 'idle')) return false
      const { request_id, local_now } = running.request
      const createdAt = new Date(local_now).toISOString()
      for (const [index, { title, notes, remind_at }] of actions.entries()) {
        // Skip to-dos that exist already: after a retry, the service can send the same ones again.
        const id = `${request_id}_${index}`
        if (this.get(owner, id)) continue
        const todo: HelpDoTodo = {
          id,
          title,
          notes,
          remind_at,
          state: 'open',
          completed: false,
          is_important: false,
          created_at: createdAt,
          updated_at: createdAt,
          deleted_at: null,
          version: 0,
          seq: 0,
        }
        this.store(owner, todo, { phase: 'create' })
      }
      return true
    })
  }

  /**
   * Applies an edit or a deletion by the user. Returns false when it was made on an older copy, or when the
   * to-do is deleted or in conflict.
   */
  change(owner: string, command: EditCommand): boolean {
    const row = this.get(owner, command.id)
    if (!row) return false
    const { todo, revision } = row
    const isCurrent = command.local_revision
      ? command.local_revision === revision
      : command.version === todo.version && command.updated_at === todo.updated_at
    const write = isCurrent && nextWritePhase(row, command.kind)
    if (!write) return false
    this.store(owner, edited(todo, command), write, row, row.upload)
    return true
  }

  /** Returns the changes that the service hasn't confirmed yet. */
  pending(owner: string): HelpDoPendingUpload[] {
    const rows = this.select(owner, "write_phase IN ('create', 'update', 'delete', 'delete_unconfirmed')")
    return rows.flatMap(row => pendingUploadOf(row) ?? [])
  }

  /**
   * Resets reminders, and a request for to-dos, that were interrupted when the process ended. Must be called
   * before an owner's to-dos are used in any other way.
   */
  recover(owner: string): void {
    this.inTransaction(() => {
      const { inference } = this.accounts.read(owner)
      if (inference.phase === 'running') this.accounts.finish(owner, inference, 'retryable')
      this.resolveDb()
        .prepare(
          `UPDATE help_do_todos
           SET reminder_json = json_remove(json_set(reminder_json, '$.phase', 'scheduled'), '$.attempt')
           WHERE owner = ? AND reminder_phase = 'delivering'`,
        )
        .run(owner)
    })
  }

  /** Returns the ids of the to-dos whose reminders are due, the earliest first. */
  due(owner: string, now: string): string[] {
    return this.resolveDb()
      .prepare<{ owner: string; now: string }, string>(
        `SELECT id FROM help_do_todos
         WHERE owner = @owner AND (
           (reminder_phase = 'scheduled' AND json_extract(reminder_json, '$.at') <= @now)
           OR (reminder_phase = 'retry_wait' AND json_extract(reminder_json, '$.retryAt') <= @now)
         )
         ORDER BY json_extract(reminder_json, '$.at')`,
      )
      .pluck()
      .all({ owner, now })
  }

  /** Reserves a reminder for the caller to show. `null` when it isn't due or is already reserved. */
  claimReminder(owner: string, id: string, now: string): { todo: HelpDoTodo; attempt: string } | null {
    const row = this.get(owner, id)
    if (!row) return null
    const { todo, reminder } = row
    const isDue =
      (reminder.phase === 'scheduled' && reminder.at <= now) ||
      (reminder.phase === 'retry_wait' && reminder.at <= now && reminder.retryAt <= now)
    if (!isDue) return null
    const { at, lastShown } = reminder
    const attempt = randomUUID()
    const isMine = this.replaceReminder(owner, row, { phase: 'delivering', at, lastShown, attempt })
    return isMine ? { todo, attempt } : null
  }

  /** Stores whether a claimed reminder was shown. If it wasn't, it is due again a minute later. */
  finishReminder(owner: string, id: string, attempt: string, outcome: 'shown' | 'failed'): void {
    const row = this.get(owner, id)
    if (row?.reminder.phase !== 'delivering' || row.reminder.attempt !== attempt) return
    const { at, lastShown } = row.reminder
    const retryAt = new Date(Date.now() + REMINDER_RETRY_MS).toISOString()
    this.replaceReminder(
      owner,
      row,
      outcome === 'shown'
        ? { phase: 'shown', at, lastShown: at }
        : { phase: 'retry_wait', at, retryAt, lastShown },
    )
  }

  /** Stores the state of a to-do's reminder. Returns false when the to-do has changed since it was read. */
  private replaceReminder(
    owner: string,
    { todo, revision, reminder: previous }: HelpDoTodoRow,
    reminder: HelpDoReminderState,
  ): boolean {
    const { changes } = this.resolveDb()
      .prepare(
        `UPDATE help_do_todos SET reminder_json = ?
         WHERE owner = ? AND id = ? AND local_revision = ? AND reminder_phase = ?
           AND json_extract(reminder_json, '$.attempt') IS ?`,
      )
      .run(
        JSON.stringify(reminder),
        owner,
        todo.id,
        revision,
        previous.phase,
        previous.phase === 'delivering' ? previous.attempt : null,
      )
    return changes === 1
  }
}

function edited(todo: HelpDoTodo, command: EditCommand): HelpDoTodo {
  const updated_at = timeAfter(todo.updated_at)
  if (command.kind === 'delete') {
    return withTodoState({ ...todo, deleted_at: updated_at, updated_at }, 'deleted')
  }
  const { changes } = command
  const state = changes.completed === undefined ? todo.state : changes.completed ? 'done' : 'open'
  return withTodoState({ ...todo, ...changes, updated_at }, state)
}

/** Returns the current time, or one right after `previous` if the clock was set back or hasn't advanced. */
function timeAfter(previous: string): string {
  const time = Math.max(Date.now(), Date.parse(previous) + 1)
  return new Date(Math.min(time, Date.parse(LATEST_REMINDER))).toISOString()
}
