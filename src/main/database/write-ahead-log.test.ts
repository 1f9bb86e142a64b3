import { copyFileSync, existsSync, mkdtempSync, renameSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LocalDatabase } from './connection'
import { makeRoomInLog } from './write-ahead-log'

let folder: string
let file: string
let database: LocalDatabase
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  folder = mkdtempSync(path.join(tmpdir(), 'write-ahead-log-'))
  file = path.join(folder, 'nuv.db')
  database = new LocalDatabase(file, { ...console, info() {} })
})
afterEach(() => {
  database.closeDatabase()
  rmSync(folder, { recursive: true })
  vi.useRealTimers()
})

const store = (name: string) =>
  database.openDatabase().prepare(`INSERT INTO folders VALUES (?, ?, '')`).run(name, name)
const stored = () => database.openDatabase().prepare('SELECT id FROM folders ORDER BY id').pluck().all()
const logBytes = () => {
  vi.advanceTimersByTime(10_000)
  return statSync(`${file}-wal`).size
}

test('a worker thread empties the log and starts a new one, so the next change does not wait for the disk', async () => {
  for (let index = 0; index < 100; index++) store(`${index}`)
  expect(logBytes()).toBeGreaterThan(100_000)
  await expect.poll(logBytes).toBe(32 + 24 + 4096)
  store('next')
  expect(logBytes()).toBeGreaterThan(32 + 24 + 4096)
  expect(stored()).toHaveLength(101)
})

test('a long log is emptied at once for a large write in the background', async () => {
  for (let index = 0; index < 20; index++) store(`${index}`.padEnd(1_000_000))
  expect(statSync(`${file}-wal`).size).toBeGreaterThan(32 * 1024 * 1024)
  expect(await makeRoomInLog(database.openDatabase())).toBe(true)
  expect(statSync(`${file}-wal`).size).toBe(32 + 24 + 4096)
})

test('closing the database waits until the worker thread no longer uses the files', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  for (let round = 0; round < 5; round++) {
    store(`${round}`)
    vi.advanceTimersByTime(10_000)
    database.closeDatabase()
    expect(existsSync(`${file}-wal`)).toBe(false)
    expect(stored()).toHaveLength(round + 1)
  }
})

test('a backup that replaces the file while the application runs stays unchanged', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  store('saved')
  database.closeDatabase()
  copyFileSync(file, `${file}.backup`)
  for (let index = 0; index < 100; index++) store(`${index}`)
  renameSync(`${file}.backup`, file)
  vi.advanceTimersByTime(10_000)
  database.closeDatabase()
  expect(stored()).toEqual(['saved'])
  expect(database.openDatabase().pragma('integrity_check', { simple: true })).toBe('ok')
})

test('a backup is intact even if its log is newer than its copy of the file', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const storeMuch = (prefix: string) => {
    for (let index = 0; index < 50; index++) store(`${prefix}${index}`.padEnd(5000))
  }
  const logIsEmptied = () => expect.poll(logBytes).toBe(32 + 24 + 4096)
  storeMuch('before')
  await logIsEmptied()
  copyFileSync(file, `${file}.backup`)
  database.openDatabase().exec('DELETE FROM folders')
  await logIsEmptied()
  copyFileSync(`${file}-wal`, `${file}.backup-wal`)

  const backup = new LocalDatabase(`${file}.backup`, { ...console, info() {} })
  expect(backup.openDatabase().pragma('integrity_check', { simple: true })).toBe('ok')
  expect(backup.openDatabase().prepare('SELECT count(*) FROM folders').pluck().get()).toBe(50)
  backup.closeDatabase()
})
