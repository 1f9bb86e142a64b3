import { type HelpDoRemote, type HelpDoTodo, sameTodoContent } from '#shared/todo/records'
import type { DatabaseResolver } from '../database/connection'
import { HelpDoAccountStore } from './account-store'
import {
  type HelpDoReminderState,
  type HelpDoTodoRow,
  type HelpDoUploadState,
  type HelpDoWriteState,
  parseTodoRow,
  type TodoColumns,
} from './rows'

const INITIAL_REMINDER: HelpDoReminderState = { phase: 'disabled', lastShown: null }

/** The to-dos of all owners in the database. Only `store` creates to-dos and changes their content. */
export class StoredTodos {
  readonly accounts: HelpDoAccountStore

  constructor(protected readonly resolveDb: DatabaseResolver) {
    this.accounts = new HelpDoAccountStore(resolveDb)
  }

  get(owner: string, id: string): HelpDoTodoRow | undefined {
    return this.select(owner, 'id = ?', id)[0]
  }

  /**
   * Writes a to-do. `previous` is its row as it was last read. A request that is still unanswered is
   * forgotten, unless it is passed as `upload`.
   */
  store(
    owner: string,
    todo: HelpDoTodo,
    write: HelpDoWriteState,
    previous?: HelpDoTodoRow,
    upload: HelpDoUploadState = { phase: 'idle' },
  ): HelpDoTodoRow {
    const revision = nextRevision(todo, write, previous)
    const reminder = computeReminder(previous?.reminder ?? INITIAL_REMINDER, todo, write)
    this.resolveDb()
      .prepare(
        `INSERT INTO help_do_todos
           (owner, id, record_json, write_json, local_revision, reminder_json, upload_json)
         VALUES (?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (owner, id) DO UPDATE SET
           record_json = excluded.record_json,
           write_json = excluded.write_json,
           local_revision = excluded.local_revision,
           reminder_json = excluded.reminder_json,
           upload_json = excluded.upload_json`,
      )
      .run(
        owner,
        todo.id,
        JSON.stringify(todo),
        JSON.stringify(write),
        revision,
        JSON.stringify(reminder),
        JSON.stringify(upload),
      )
    return { todo, write, revision, reminder, upload }
  }

  /** Replaces a to-do by the service's copy, or deletes it when the service has none. */
  remote(owner: string, remote: HelpDoRemote, previous: HelpDoTodoRow): void {
    if (remote.kind === 'record') {
      this.store(owner, remote.todo, { phase: 'synced' }, previous)
    } else {
      this.resolveDb()
        .prepare('DELETE FROM help_do_todos WHERE owner = ? AND id = ?')
        .run(owner, previous.todo.id)
    }
  }

  protected select(owner: string, condition: string, ...values: string[]): HelpDoTodoRow[] {
    return this.resolveDb()
      .prepare<string[], TodoColumns>(
        `SELECT record_json, write_json, local_revision, reminder_json, upload_json
         FROM help_do_todos WHERE owner = ? AND ${condition}`,
      )
      .all(owner, ...values)
      .map(parseTodoRow)
  }

  protected inTransaction<Result>(work: () => Result): Result {
    return this.resolveDb().transaction(work)()
  }
}

/**
 * The revision stays the same when the service has only confirmed a change, so that a page can go on with the
 * copy it has.
 */
function nextRevision(todo: HelpDoTodo, write: HelpDoWriteState, previous?: HelpDoTodoRow): number {
  if (!previous) return 1
  const looksTheSame =
    write.phase !== 'conflict' &&
    previous.write.phase !== 'conflict' &&
    todo.created_at === previous.todo.created_at &&
    todo.deleted_at === previous.todo.deleted_at &&
    sameTodoContent(todo, previous.todo)
  return looksTheSame ? previous.revision : previous.revision + 1
}

/** Returns the state of the reminder for a to-do that is being stored. */
function computeReminder(
  previous: HelpDoReminderState,
  { state, remind_at: at }: HelpDoTodo,
  write: HelpDoWriteState,
): HelpDoReminderState {
  const { lastShown } = previous
  if (write.phase === 'conflict' || state !== 'open' || at === null) return { phase: 'disabled', lastShown }
  if (previous.phase !== 'disabled' && previous.at === at) return previous
  return { phase: at === lastShown ? 'shown' : 'scheduled', at, lastShown }
}
