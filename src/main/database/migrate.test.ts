/*
 * Tests the running of migrations, the conversion of old data and the constraints of the resulting
 * tables. Every test gets an empty temporary folder and an in-memory database without a schema.
 * Some write small SQL files into the folder; others call `migrateTo` to copy the real migrations
 * up to a version, insert rows in the old form and then run the rest from the real folder. The
 * last group replaces the database by one from `openInMemoryDatabase`.
 */
import { cpSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import Sqlite, { type Database } from 'better-sqlite3'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { openInMemoryDatabase } from './connection'
import { findMigrationsDir, NewerDatabaseError, runMigrations } from './migrate'

let folder: string
let db: Database

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'migrations-'))
  // In memory there is no file to copy, so `runMigrations` skips the backup.
  db = new Sqlite(':memory:')
  db.pragma('foreign_keys = ON')
})
afterEach(() => {
  db.close()
  rmSync(folder, { recursive: true })
})

/** Creates the schema of an earlier version. */
function migrateTo(version: number) {
  const all = findMigrationsDir()
  for (const name of readdirSync(all)) {
    // `003_x.sql` gives 3. A name that doesn't begin with a number gives `NaN`, for which the
    // comparison is false, so it isn't copied.
    if (Number.parseInt(name, 10) <= version) cpSync(path.join(all, name), path.join(folder, name))
  }
  // Leaves `user_version` at the highest version copied, so a later `runMigrations(db)` continues
  // after it.
  runMigrations(db, folder)
}

describe('running migrations', () => {
  // SQLite lists the tables in the order of their creation here, so the result also shows which
  // file ran first.
  const tables = () => db.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all()

  // `001_b.sql` and `1_a.sql` both have version 1. The pending files are chosen before the first
  // one runs, so the second isn't skipped when the first sets `user_version` to 1. The next call
  // finds nothing above 1. `c.sql` has no number, and `2_d.sql.bak` doesn't end in `.sql`.
  test('only files with a number run, each of them once, even if two have the same number', () => {
    writeFileSync(path.join(folder, '1_a.sql'), 'CREATE TABLE a (x)')
    writeFileSync(path.join(folder, '001_b.sql'), 'CREATE TABLE b (x)')
    writeFileSync(path.join(folder, 'c.sql'), 'CREATE TABLE c (x)')
    writeFileSync(path.join(folder, '2_d.sql.bak'), 'CREATE TABLE d (x)')
    expect(runMigrations(db, folder)).toEqual({ from: 0, to: 1, applied: ['001_b.sql', '1_a.sql'] })
    expect(runMigrations(db, folder)).toEqual({ from: 1, to: 1, applied: [] })
    expect(tables()).toEqual(['b', 'a'])
  })

  test('a failed migration leaves the schema as the previous one has made it', () => {
    writeFileSync(path.join(folder, '1_good.sql'), 'CREATE TABLE good (x)')
    // The first statement succeeds and the second fails because `good` exists. The rollback has to
    // remove `half` again and leave the version at 1.
    writeFileSync(path.join(folder, '2_bad.sql'), 'CREATE TABLE half (x); CREATE TABLE good (x)')
    expect(() => runMigrations(db, folder)).toThrow('already exists')
    expect(tables()).toEqual(['good'])
    expect(db.pragma('user_version', { simple: true })).toBe(1)
  })

  test('a database of a later version is refused', () => {
    // May be empty, since the version check comes before any file is run: 3 is above the newest
    // known version, 2.
    writeFileSync(path.join(folder, '2_newest.sql'), '')
    db.pragma('user_version = 3')
    expect(() => runMigrations(db, folder)).toThrow(NewerDatabaseError)
  })

  test('a folder without migrations throws an error that names its path', () => {
    expect(() => runMigrations(db, folder)).toThrow(`[nuv][db] no SQL migrations found in ${folder}`)
  })
})

test('if a note has two rows in the search index, the first one is kept', () => {
  // Stops at version 3 so that both index rows exist before the remaining migrations run.
  migrateTo(3)
  db.exec(`INSERT INTO notes_fts (rowid, plain_text, session_id) VALUES (4, 'old', 'a'), (7, 'new', 'a')`)
  runMigrations(db)
  expect(db.prepare('SELECT * FROM note_fts_rows').all()).toEqual([{ session_id: 'a', fts_rowid: 4 }])
})

describe('migrating to-dos of the first version', () => {
  const at = '2026-01-01T00:00:00.000Z'
  // A record in the old form: it has `completed` and `deleted_at`, but no `state`, which the
  // migration must derive.
  const open = { id: 'x', title: 'Call', version: 3, completed: false, remind_at: null, deleted_at: null }
  const deleted = { ...open, deleted_at: at }

  // Stores one to-do in the form of version 6, runs the remaining migrations and returns its four
  // new JSON columns parsed. `base` is the record before the pending change, `pending` the kind of
  // change and `notified` the time of the last reminder shown.
  function migrated(record: object, old: { base?: object; pending?: string; notified?: string } = {}) {
    migrateTo(6)
    db.prepare(
      `INSERT INTO help_do_accounts (owner, request_json) VALUES ('me', '{"text":"buy milk"}')`,
    ).run()
    // The values go in by position, so their order must match the columns of the table at version
    // 6.
    db.prepare(`INSERT INTO help_do_todos VALUES ('me', 'x', ?, ?, ?, ?)`).run(
      JSON.stringify(record),
      old.base ? JSON.stringify(old.base) : null,
      old.pending ?? null,
      old.notified ?? null,
    )
    runMigrations(db)
    const row = db.prepare('SELECT * FROM help_do_todos').get() as Record<string, string>
    return {
      record: JSON.parse(row.record_json!),
      write: JSON.parse(row.write_json!),
      reminder: JSON.parse(row.reminder_json!),
      upload: JSON.parse(row.upload_json!),
    }
  }

  // Without a pending change, the to-do counts as synced and has nothing to upload. Its reminder
  // is disabled although `remind_at` is set, because the to-do is done.
  test('gives a synchronised to-do its state', () => {
    expect(migrated({ ...open, completed: true, remind_at: at })).toEqual({
      record: { ...open, completed: true, remind_at: at, state: 'done' },
      write: { phase: 'synced' },
      reminder: { phase: 'disabled', lastShown: null },
      upload: { phase: 'idle' },
    })
    // The stored request of the account isn't lost: it becomes one that can be retried.
    expect(db.prepare('SELECT access_phase, inference_json FROM help_do_accounts').get()).toEqual({
      access_phase: 'unverified',
      inference_json: '{"phase":"retryable","request":{"text":"buy milk"}}',
    })
  })

  // A reminder is scheduled if it was never shown, and shown if the last time shown equals
  // `remind_at`. Without `remind_at` it is disabled, but the last time shown is kept.
  test.each([
    [{ ...open, remind_at: at }, undefined, { phase: 'scheduled', at, lastShown: null }],
    [{ ...open, remind_at: at }, at, { phase: 'shown', at, lastShown: at }],
    [{ ...open }, at, { phase: 'disabled', lastShown: at }],
  ])('keeps the reminder of %j, last shown at %s', (record, notified, reminder) => {
    expect(migrated(record, { notified }).reminder).toEqual(reminder)
  })

  // Version 0 and version 3 lead to different results: a pending `put` becomes `create` at 0 and
  // `update` at 3, a pending `delete` becomes `delete_unconfirmed` at 0 and `delete` at 3. A
  // stored base gets a `state`, just as the record does.
  test.each([
    ['put', { ...open, version: 0 }, undefined, { phase: 'create' }, 'create'],
    [
      'put',
      open,
      { ...open, title: 'Old' },
      { phase: 'update', base: { ...open, title: 'Old', state: 'open' } },
      'update',
    ],
    ['delete', deleted, open, { phase: 'delete', base: { ...open, state: 'open' } }, 'delete'],
    ['delete', { ...deleted, version: 0 }, undefined, { phase: 'delete_unconfirmed' }, 'cancel_create'],
  ])('marks a pending %s of %j as sent', (pending, record, base, write, operation) => {
    const todo = migrated(record, { base, pending })
    expect(todo.write).toEqual(write)
    // The ticket differs in each run, so only its form is checked. To cancel a creation, the
    // request carries the to-do as done and not deleted, while the record itself stays deleted.
    // Phases without a base upload `null`.
    expect(todo.upload).toEqual({
      phase: 'awaiting_ack',
      request: {
        ticket: expect.stringMatching(/^[0-9a-f]{32}$/),
        operation,
        revision: 1,
        todo:
          operation === 'cancel_create'
            ? { ...todo.record, state: 'done', completed: true, deleted_at: null }
            : todo.record,
        base: 'base' in write ? write.base : null,
      },
    })
  })
})

describe('the to-do tables refuse', () => {
  const record = { id: 'x', state: 'open', completed: false, deleted_at: null }
  const request = { ticket: 't', revision: 1, operation: 'update', todo: { id: 'x' }, base: {} }
  // A row that meets all constraints. Each case below replaces one of its four parts as a whole,
  // so a refusal is due to that part or to how it fits the others.
  const sound = {
    record,
    write: { phase: 'update', base: {} } as object,
    reminder: { phase: 'disabled' } as object,
    upload: { phase: 'awaiting_ack', request } as object,
  }

  function insert(row: typeof sound) {
    // The database from `beforeEach` has no tables. It is closed here because `db` is reassigned,
    // and `afterEach` closes only the new one.
    db.close()
    db = openInMemoryDatabase()
    db.prepare(`INSERT INTO help_do_accounts (owner) VALUES ('me')`).run()
    db.prepare(
      `INSERT INTO help_do_todos (owner, id, record_json, write_json, reminder_json, upload_json)
       VALUES ('me', 'x', ?, ?, ?, ?)`,
    ).run(...[row.record, row.write, row.reminder, row.upload].map(part => JSON.stringify(part)))
  }

  // Together with the group's name, this reads as a sentence. It is the control: without it, the
  // cases below could pass because `sound` itself is refused.
  test('no consistent to-do', () => expect(() => insert(sound)).not.toThrow())

  // `JSON.stringify` leaves out `undefined`, so the first case stores a record without the key
  // `state`. Several cases are valid by themselves and conflict only with another part: `delete`
  // needs a deleted record, but `sound` has an open one, and a request for `y` doesn't belong in
  // the row of `x`.
  test.each<[string, object]>([
    ['a record without state', { record: { ...record, state: undefined } }],
    ['a deletion without time', { record: { ...record, state: 'deleted' } }],
    ['a time of deletion on an open to-do', { record: { ...record, deleted_at: 'now' } }],
    ['an open to-do that is completed', { record: { ...record, completed: true } }],
    ['an update without its base', { write: { phase: 'update' } }],
    ['a conflict without its edits', { write: { phase: 'conflict', remote: {}, intent: 'update' } }],
    ['a deletion of an open to-do', { write: { phase: 'delete', base: {} } }],
    ['a reminder without time', { reminder: { phase: 'scheduled' } }],
    ['an attempt outside of delivering', { reminder: { phase: 'shown', at: 'now', attempt: 'id' } }],
    ['a retry without its time', { reminder: { phase: 'retry_wait', at: 'now' } }],
    ['a phase that nobody knows', { write: { phase: 'lost' } }],
    ['an idle upload with a request', { upload: { phase: 'idle', request } }],
    ['an upload without phase', { upload: {} }],
    [
      'an upload of a later revision',
      { upload: { phase: 'awaiting_ack', request: { ...request, revision: 2 } } },
    ],
    [
      'an upload of another to-do',
      { upload: { phase: 'awaiting_ack', request: { ...request, todo: { id: 'y' } } } },
    ],
    [
      'an upload of an update without base',
      { upload: { phase: 'awaiting_ack', request: { ...request, base: null } } },
    ],
    ['an unknown upload', { upload: { phase: 'awaiting_ack', request: { ...request, operation: 'send' } } }],
    [
      'a cancelled creation of a live to-do',
      { upload: { phase: 'awaiting_ack', request: { ...request, operation: 'cancel_create' } } },
    ],
  ])('%s', (_, change) => {
    // This is part of SQLite's message for a violated constraint, so an error such as a missing
    // column doesn't pass for a refusal.
    expect(() => insert({ ...sound, ...change })).toThrow('constraint failed')
  })
})
