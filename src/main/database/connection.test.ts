/*
 * Tests the application's database on real files, including damage, a full disk and a killed
 * process. Each test gets a temporary folder and a `LocalDatabase` that opens its file only at
 * first use. The helpers that store and list notes hand over `openDatabase` itself instead of a
 * connection, so a test can close, spoil or replace the database between two calls, and the next
 * call opens what is there.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createInterface } from 'node:readline'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { LocalDatabase, openInMemoryDatabase } from './connection'
import { NewerDatabaseError, runMigrations } from './migrate'
import { NotesRepository } from './notes-repository'

let folder: string
let file: string
let database: LocalDatabase
const info = vi.fn()

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'database-'))
  // The folder `user data` doesn't exist yet, so the first use has to create it.
  file = path.join(folder, 'user data', 'nuv.db')
  database = new LocalDatabase(file, { ...console, info })
  info.mockClear()
})
afterEach(() => {
  // Close before deleting, so that no connection still holds the files. If none is open, this does
  // nothing.
  database.closeDatabase()
  rmSync(folder, { recursive: true })
})

function storeNote(sessionId: string) {
  new NotesRepository(database.openDatabase).append({
    sessionId,
    createdAt: '2026-01-01T00:00:00.000Z',
    rawText: '',
    finalText: `<p>${'text '.repeat(400)}</p>`,
    hasAudio: true,
    colorTag: 'blue',
    attachments: [],
  })
}

const storedNotes = () => new NotesRepository(database.openDatabase).list().map(note => note.sessionId)

test('the first use creates the file and logs its migrations, later ones do neither', () => {
  expect(database.openDatabase()).toBe(database.openDatabase())
  expect(info).toHaveBeenCalledExactlyOnceWith(
    '[nuv][db] migrations 0 → 8: 001_init.sql, 002_note_perf_indexes.sql, 003_notes_fts.sql, ' +
      '004_note_fts_rows.sql, 005_phrases_sync.sql, 006_help_do.sql, 007_help_do_states.sql, ' +
      '008_help_do_uploads.sql',
  )
  storeNote('kept')
  database.closeDatabase()
  // SQLite deletes the write-ahead log when the last connection closes, so the note must now be in
  // the main file.
  expect(existsSync(`${file}-wal`)).toBe(false)
  expect(storedNotes()).toEqual(['kept'])
  expect(info).toHaveBeenCalledOnce()
})

test('another database can replace the file for a while, and the file stays unchanged', () => {
  storeNote('on disk')
  const demo = openInMemoryDatabase()
  database.setDatabaseOverride(demo)
  storeNote('in memory')
  expect(storedNotes()).toEqual(['in memory'])
  database.setDatabaseOverride(null)
  expect(storedNotes()).toEqual(['on disk'])
  // Ending the override doesn't close its connection, so the test has to.
  demo.close()
})

test('an earlier version gets its database back, unless a later one has shown its windows', () => {
  storeNote('kept')
  writeFileSync(path.join(folder, '99_later.sql'), 'DROP TABLE notes')
  const startLaterVersion = () => {
    // Ends this version's connection first, as if the application had quit before the update.
    database.closeDatabase()
    const later = new Sqlite(file)
    runMigrations(later, folder)
    later.close()
  }
  startLaterVersion()
  // Opening fails with `NewerDatabaseError`, whereupon `openFile` restores the backup and opens
  // the file again.
  expect(storedNotes()).toEqual(['kept'])

  startLaterVersion()
  // Without the backup there is nothing to restore, so the same error now reaches the caller.
  database.deleteSchemaBackup()
  expect(storedNotes).toThrow(NewerDatabaseError)
})

describe('problems with the disk', () => {
  test('a damaged file throws an error instead of giving an empty list, and stays unchanged', () => {
    storeNote('lost')
    database.closeDatabase()
    const damaged = readFileSync(file)
    // Overwrites bytes 0 to 199, and with them the 100-byte header by which SQLite recognizes its
    // files.
    damaged.fill(7, 0, 200)
    writeFileSync(file, damaged)
    expect(storedNotes).toThrow('file is not a database')
    // A failed opening keeps no connection, so the second call tries anew and must not find an
    // empty database either.
    expect(storedNotes).toThrow('file is not a database')
    expect(readFileSync(file).equals(damaged)).toBe(true)
  })

  test('a folder in which no file can be created throws an error, and the notes are there afterwards', () => {
    storeNote('kept')
    // Closing also removes the write-ahead log, whose path the obstacle needs.
    database.closeDatabase()
    const before = readFileSync(file)
    // Stands in the way of a file that SQLite has to create. A read-only folder wouldn't stop root.
    const obstacle = `${file}-wal`
    mkdirSync(obstacle)
    expect(storedNotes).toThrow('unable to open database file')
    rmdirSync(obstacle)
    expect(readFileSync(file).equals(before)).toBe(true)
    expect(storedNotes()).toEqual(['kept'])
  })

  test('on a full disk, a note is stored completely or not at all, and the others are kept', () => {
    storeNote('kept')
    const db = database.openDatabase()
    const pages = db.pragma('page_count', { simple: true })
    // Forbids any further page. The limit belongs to this connection, which the helpers share
    // because `openDatabase` keeps returning it.
    db.pragma(`max_page_count = ${pages}`)
    expect(() => {
      // Only the error ends this loop. Some notes may still fit into free space of existing pages.
      for (let i = 0; ; i++) storeNote(`${i}`)
    }).toThrow('database or disk is full')
    const notes = storedNotes()
    expect(notes).toContain('kept')
    // A note and its row in the search index must be stored together: a row left by the failed
    // note would make the counts differ.
    expect(db.prepare('SELECT COUNT(*) FROM notes_fts').pluck().get()).toBe(notes.length)
  })

  test('a process that is killed while it writes loses no finished note', async () => {
    const writer = spawn(process.execPath, ['--input-type=module', '--eval', ENDLESS_WRITER, file], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const finished: string[] = []
    for await (const id of createInterface(writer.stdout)) {
      finished.push(id)
      // Lines already in the pipe are still read after the kill, so more than 300 ids can arrive.
      if (finished.length === 300) writer.kill('SIGKILL')
    }
    expect(finished.length).toBeGreaterThanOrEqual(300)
    const db = database.openDatabase()
    expect(db.pragma('integrity_check', { simple: true })).toBe('ok')
    const stored = db.prepare('SELECT session_id FROM notes').pluck().all()
    expect(stored).toEqual(expect.arrayContaining(finished))
    // The kill can fall between storing a note and printing its id, so one note more than reported
    // is allowed.
    expect(stored.length).toBeLessThanOrEqual(finished.length + 1)
    // Finds notes that were stored in part: each was written with one attachment and must have one
    // row in the search index.
    const halves = db.prepare(`
      SELECT session_id FROM notes WHERE
        (SELECT COUNT(*) FROM attachments WHERE attachments.session_id = notes.session_id) <> 1 OR
        (SELECT COUNT(*) FROM notes_fts WHERE notes_fts.session_id = notes.session_id) <> 1`)
    expect(halves.all()).toEqual([])
  })
})

/**
 * Source of the child process. With `--eval` there is no script path, so `process.argv[1]` is the
 * database file. An id is printed only after `append` has returned, and synchronously, so each id
 * that arrives stands for a finished note.
 */
const ENDLESS_WRITER = `
  import { writeSync } from 'node:fs'
  import { runnerImport } from 'vite'
  const load = async name => (await runnerImport(${JSON.stringify(import.meta.dirname)} + name)).module
  const { LocalDatabase } = await load('/connection.ts')
  const { NotesRepository } = await load('/notes-repository.ts')
  const notes = new NotesRepository(new LocalDatabase(process.argv[1], { info() {} }).openDatabase)
  const createdAt = new Date().toISOString()
  for (let i = 0; ; i++) {
    const attachment = { id: 'a' + i, kind: 'file', fileName: 'a', filePath: 'a', mimeType: 'a', createdAt }
    notes.append({
      sessionId: 'n' + i, createdAt, rawText: '', finalText: 'text '.repeat(400), hasAudio: false, colorTag: 'blue',
      attachments: [{ ...attachment, sizeBytes: null, width: null, height: null }],
    })
    writeSync(1, 'n' + i + '\\n')
  }`
