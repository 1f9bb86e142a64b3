/*
 * Checks how plans become to-dos, which edits are accepted, and how reminders are claimed and
 * finished. Each test gets a fresh in-memory database and a clock that stands at noon until the
 * test moves it. The store reads that clock for the times of edits and retries, whereas `due` and
 * `claimReminder` take the time as an argument, so a test can look ahead without moving the clock.
 */
import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { HelpDoTodo, HelpDoTodoChanges } from '#shared/todo/records'
import { exampleTodo } from '#shared/todo/testing/example-todo'
import { openInMemoryDatabase } from '../database/connection'
import type { RunningInference } from './account-store'
import { HelpDoTodoStore } from './todo-store'

const ME = 'me'
const NOON = '2026-05-01T12:00:00.000Z'
const LATER = '2026-05-01T12:01:00.000Z'

let db: Database
let store: HelpDoTodoStore

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOON) })
  db = openInMemoryDatabase()
  store = new HelpDoTodoStore(() => db)
  store.accounts.read(ME)
})
afterEach(() => {
  vi.useRealTimers()
  db.close()
})

const begin = (text: string) => store.accounts.begin(ME, text) as RunningInference
const milk = () => store.get(ME, 'milk')!
const receive = (fields: Partial<HelpDoTodo> = {}) => store.applyPage(ME, [exampleTodo(fields)], 1)
const seen = () => ({ ...milk().todo, local_revision: milk().revision })
const edit = (changes: Partial<HelpDoTodoChanges>) => store.change(ME, { kind: 'update', ...seen(), changes })
const remove = () => store.change(ME, { kind: 'delete', ...seen() })

describe('a sentence', () => {
  const action = (title: string) => ({ type: 'create_todo' as const, title, notes: '', remind_at: null })
  const plan = { actions: [action('Buy milk'), action('Call Ada'), action('Water the plants')] }

  test('becomes to-dos once, however often its plan arrives', () => {
    const running = begin('milk, Ada, plants')
    expect(store.snapshot(ME, 'ready')).toMatchObject({ draft: 'milk, Ada, plants', todos: [] })
    expect(store.applyPlan(ME, running, plan)).toBe(true)
    // The first call finished the request, so the second stops before it creates anything.
    expect(store.applyPlan(ME, running, plan)).toBe(false)
    const { draft, todos, pending } = store.snapshot(ME, 'ready')
    expect([draft, pending]).toEqual([null, 3])
    expect(todos.map(({ id, title }) => [id, title])).toEqual(
      plan.actions.map(({ title }, index) => [`${running.request.request_id}_${index}`, title]),
    )
  })

  test('that was interrupted is tried again with the same request, and makes nothing twice', () => {
    const first = begin('milk, Ada, plants')
    expect(store.accounts.begin(ME, 'something else')).toBe('busy')
    store.recover(ME)
    // Although the clock moves on, the second attempt must get the same request: the ids of the
    // to-dos are built from its id, and with another one they would be created twice.
    vi.setSystemTime(LATER)
    const second = begin('milk, Ada, plants')
    expect(second.request).toEqual(first.request)
    expect(store.applyPlan(ME, first, plan)).toBe(false)
    expect(store.accounts.finish(ME, second, 'retryable')).toBe(true)
    expect(begin('something else').request.request_id).not.toBe(first.request.request_id)
  })
})

describe('an edit', () => {
  test('is refused when it was made on an older copy', () => {
    receive()
    const old = seen()
    // Without a revision, `change` compares `version` and `updated_at`. The edit keeps the version
    // but moves `updated_at` by at least a millisecond, even while the clock stands still, so this
    // copy is refused too.
    const { local_revision: _, ...withoutRevision } = old
    expect(edit({ title: 'Buy oat milk' })).toBe(true)
    expect(store.change(ME, { kind: 'delete', ...old })).toBe(false)
    expect(store.change(ME, { kind: 'delete', ...withoutRevision })).toBe(false)
    expect(milk()).toMatchObject({ todo: { title: 'Buy oat milk' }, write: { phase: 'update' } })
  })

  test('is newer than the one before, also when the clock was set back', () => {
    receive({ updated_at: LATER })
    edit({ is_important: true })
    // The clock says 12:00, before the stored 12:01, so the new time is the stored one plus a
    // millisecond.
    expect(milk().todo.updated_at).toBe('2026-05-01T12:01:00.001Z')
  })

  test('keeps the copy of the service that it started from, through all further edits', () => {
    receive()
    edit({ title: 'Buy oat milk' })
    edit({ completed: true })
    remove()
    // The received copy has revision 1, and the two edits and the deletion add one each.
    expect(store.pending(ME)).toEqual([
      { todo: milk().todo, revision: 4, operation: 'delete', base: exampleTodo() },
    ])
    expect(remove()).toBe(false)
    expect(store.snapshot(ME, 'ready')).toMatchObject({ todos: [], pending: 1 })
  })
})

describe('a reminder', () => {
  const show = (at: string) => {
    const claimed = store.claimReminder(ME, 'milk', at)!
    store.finishReminder(ME, 'milk', claimed.attempt, 'shown')
  }

  test('is shown once for each time, also after the to-do was completed and reopened', () => {
    receive({ remind_at: NOON })
    expect(store.due(ME, '2026-05-01T11:59:59.999Z')).toEqual([])
    expect(store.due(ME, NOON)).toEqual(['milk'])
    show(NOON)
    edit({ completed: true })
    edit({ completed: false })
    // Completing the to-do disables the reminder but keeps `lastShown` at noon. Reopening finds
    // the same time there, so the reminder counts as shown; only a different time schedules it
    // again.
    expect(store.due(ME, LATER)).toEqual([])
    edit({ remind_at: LATER })
    expect(store.due(ME, LATER)).toEqual(['milk'])
  })

  test('that could not be shown is due again a minute later, and can be claimed only once', () => {
    receive({ remind_at: NOON })
    const { attempt } = store.claimReminder(ME, 'milk', NOON)!
    expect(store.claimReminder(ME, 'milk', NOON)).toBeNull()
    // An outdated attempt must have no effect: if it marked the reminder as shown, the failure
    // reported next would be ignored.
    store.finishReminder(ME, 'milk', 'an older attempt', 'shown')
    store.finishReminder(ME, 'milk', attempt, 'failed')
    // The retry is set to noon plus 60 seconds, so it isn't due a millisecond earlier but is at
    // 12:01 exactly.
    expect(store.due(ME, '2026-05-01T12:00:59.999Z')).toEqual([])
    expect(store.claimReminder(ME, 'milk', LATER)).toMatchObject({ todo: { id: 'milk' } })
  })

  test('that was interrupted by the end of the application is due again', () => {
    receive({ remind_at: NOON })
    store.claimReminder(ME, 'milk', NOON)
    // A reserved reminder is in neither phase that `due` looks for, so it stays out until
    // `recover` schedules it again.
    expect(store.due(ME, LATER)).toEqual([])
    store.recover(ME)
    expect(store.due(ME, LATER)).toEqual(['milk'])
  })
})
