/*
 * Runs the store on an in-memory database and plays the service by hand: a test claims a request,
 * then passes its answer, refusal or conflicting copy back to the store. The helpers for user
 * commands read the to-do's row afresh, so a test that acts on an older copy has to keep one. The
 * order of calls matters: an edit between a claim and its answer decides whether the answer
 * replaces the to-do or is merged with it.
 */
import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { HelpDoTodo, HelpDoTodoChanges } from '#shared/todo/records'
import { exampleTodo } from '#shared/todo/testing/example-todo'
import { openInMemoryDatabase } from '../database/connection'
import { HelpDoTodoStore } from './todo-store'

const ME = 'me'
const NOON = '2026-05-01T12:00:00.000Z'

let db: Database
let store: HelpDoTodoStore

beforeEach(() => {
  db = openInMemoryDatabase()
  store = new HelpDoTodoStore(() => db)
  store.accounts.read(ME)
})
afterEach(() => db.close())

const milk = () => store.get(ME, 'milk')!
const seen = () => ({ ...milk().todo, local_revision: milk().revision })
const edit = (changes: Partial<HelpDoTodoChanges>) => store.change(ME, { kind: 'update', ...seen(), changes })
const remove = () => store.change(ME, { kind: 'delete', ...seen() })
const claim = () => store.claimUpload(ME, 'milk')!
const receive = (fields: Partial<HelpDoTodo> = {}) => store.applyPage(ME, [exampleTodo(fields)], 7)
const record = (fields: Partial<HelpDoTodo>) => ({ kind: 'record' as const, todo: exampleTodo(fields) })
const create = () =>
  store.store(ME, exampleTodo({ version: 0, seq: 0, remind_at: NOON }), { phase: 'create' })
const choose = (choice: 'local' | 'remote') => store.resolve(ME, { kind: 'resolve', ...seen(), choice })

describe('an upload', () => {
  test('is repeated unchanged until it is answered, and later edits are sent afterwards', () => {
    receive()
    edit({ title: 'Sent' })
    const request = claim()
    // Raises the revision from 2 to 3 while the request keeps 2, so its answer can't simply
    // replace the to-do.
    edit({ title: 'Newer' })
    expect(claim()).toEqual(request)
    const { revision, todo } = milk()

    const taken = exampleTodo({ title: 'Sent', notes: 'theirs', version: 2, seq: 2 })
    // Only the title was edited since the request, so it alone is put on top of the answer, and
    // `notes` comes from the service.
    store.acknowledge(ME, request, taken)
    expect(milk()).toMatchObject({
      todo: { title: 'Newer', notes: 'theirs', version: 2, updated_at: todo.updated_at },
      write: { phase: 'update', base: taken },
      upload: { phase: 'idle' },
    })
    // The first answer set the upload to idle, so this one finds no awaited request and changes
    // nothing.
    store.acknowledge(ME, request, exampleTodo({ title: 'Late' }))
    expect(milk().todo.title).toBe('Newer')
    expect(milk().revision).toBe(revision + 1)
  })

  test('leaves the copy in a page valid when its answer changes only the version', () => {
    receive()
    edit({ title: 'Sent' })
    const held = seen()
    // The content stays equal, so the revision remains 2 and the edit of `held` below is accepted.
    store.acknowledge(ME, claim(), exampleTodo({ title: 'Sent', version: 2, seq: 2 }))
    expect(milk().write.phase).toBe('synced')
    expect(store.change(ME, { kind: 'update', ...held, changes: { completed: true } })).toBe(true)
  })

  // Version 1 is the bare creation, so the deletion can follow at once. Version 2 was changed
  // after its creation, so the user has to decide.
  test.each([
    [1, { todo: { state: 'deleted', version: 1 }, write: { phase: 'delete' } }],
    [2, { todo: { state: 'deleted' }, write: { phase: 'conflict', intent: 'delete', edits: {} } }],
  ])(
    'of a to-do that was deleted meanwhile is cancelled; the service has version %s',
    (version, expected) => {
      create()
      const creation = claim()
      remove()
      const cancellation = claim()
      expect(cancellation).toMatchObject({
        operation: 'cancel_create',
        todo: { state: 'done', remind_at: null },
      })
      // The cancellation has its own ticket, so the late answer to the creation is ignored.
      store.acknowledge(ME, creation, exampleTodo())
      expect(store.rejectUpload(ME, cancellation)).toBe('unchanged')
      expect(claim()).toEqual(cancellation)
      store.acknowledge(ME, cancellation, exampleTodo({ version }))
      expect(milk()).toMatchObject(expected)
    },
  )

  test('that was refused is sent again with a new ticket', () => {
    create()
    const refused = claim()
    expect(store.rejectUpload(ME, refused)).toBe('unchanged')
    const request = claim()
    expect(request.ticket).not.toBe(refused.ticket)
    // The revision is now 2 and the request's is 1, so the refusal doesn't cover the newest edit.
    edit({ notes: 'newer' })
    expect(store.rejectUpload(ME, request)).toBe('revised')
  })
})

describe('a conflict', () => {
  const theirs = { title: 'Theirs', notes: 'theirs', version: 2, seq: 2 }

  // By default both sides change the title, which can't be merged even though merging is allowed.
  // Nothing is sent then until the user chooses, hence the `false`.
  function disagree(remote = record(theirs), change = () => edit({ title: 'Mine' })) {
    receive({ remind_at: NOON })
    change()
    expect(store.conflict(ME, claim(), remote, true)).toBe(false)
    expect(store.snapshot(ME, 'ready')).toMatchObject({
      status: 'conflict',
      pending: 0,
      conflicts: [{ remote }],
    })
  }

  test('waits for the user, who chooses between the newest copies', () => {
    disagree()
    const old = seen()
    // `seq` 3 is above the 2 of the stored remote copy, so the page replaces that side of the
    // conflict and raises the revision, which outdates `old`.
    receive({ ...theirs, notes: 'newer', version: 3, seq: 3 })
    expect(store.resolve(ME, { kind: 'resolve', ...old, choice: 'local' })).toBe(false)
    expect(choose('local')).toBe(true)
    expect(milk()).toMatchObject({
      todo: { title: 'Mine', notes: 'newer', version: 3 },
      write: { phase: 'update', base: { title: 'Theirs' } },
    })
  })

  test('ends with the service’s copy when the user chooses it', () => {
    disagree()
    choose('remote')
    expect(milk()).toMatchObject({ todo: theirs, write: { phase: 'synced' } })
  })

  test('about a deletion deletes the service’s latest copy when the user insists', () => {
    disagree(record(theirs), remove)
    choose('local')
    expect(milk()).toMatchObject({ todo: { state: 'deleted', version: 2 }, write: { phase: 'delete' } })
  })

  test('with a deletion elsewhere keeps the edited to-do as a new one, which does not remind again', () => {
    receive({ remind_at: NOON })
    const { attempt } = store.claimReminder(ME, 'milk', NOON)!
    store.finishReminder(ME, 'milk', attempt, 'shown')
    // `disagree` receives the to-do again, but its `seq` isn't higher, so the page is skipped and
    // the shown reminder stays.
    disagree(record({ state: 'deleted', deleted_at: NOON, version: 2, seq: 2 }))
    choose('local')
    const { todos, pending } = store.snapshot(ME, 'ready')
    expect(todos).toMatchObject([{ title: 'Mine', version: 0 }])
    expect(todos[0]!.id).not.toBe('milk')
    expect(pending).toBe(1)
    // The new to-do takes over `lastShown`, which equals its `remind_at`, so its reminder starts
    // as shown.
    expect(store.due(ME, NOON)).toEqual([])
  })
})

test('a to-do that was deleted on both sides disappears without a question', () => {
  receive()
  remove()
  store.conflict(ME, claim(), { kind: 'missing' }, true)
  expect(store.get(ME, 'milk')).toBeUndefined()
})
