/*
 * Checks that deleted texts really vanish from the disk, by searching the raw bytes of all files
 * in the data folder for a marker word. The tests fill notes and history with this word and delete
 * them again, either with the current settings or with those of an earlier version. The last test
 * checks that the search index survives such overwriting.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { historyEntrySchema } from '#shared/history/records'
import { createStores, type DatabaseStores } from './index'

const createdAt = '2026-01-01T00:00:00.000Z'
let folder: string
let stores: DatabaseStores
beforeEach(() => {
  // Fake the intervals before the stores are created, so that theirs can be advanced. Everything
  // else, such as worker threads, runs in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  folder = mkdtempSync(path.join(tmpdir(), 'deleted-texts-'))
  open()
})
afterEach(() => {
  stores.database.closeDatabase()
  rmSync(folder, { recursive: true })
  vi.useRealTimers()
})

function open() {
  const logger = { ...console, info() {} }
  stores = createStores({ userDataFolder: folder, interfaceLanguage: () => 'en', logger }) as DatabaseStores
}

/**
 * The filler has 0 to 49 repetitions, so the notes differ in length: note 49 gets 441 characters
 * of it, note 50 none.
 */
const note = (index: number) => ({
  sessionId: `n${index}`,
  createdAt,
  rawText: '',
  finalText: `<p>zebra${index} ${'and more '.repeat(index % 50)}</p>`,
  hasAudio: false,
  colorTag: 'blue' as const,
  attachments: [],
})

function writeTexts() {
  for (let index = 0; index < 100; index++) {
    stores.notes.append(note(index))
    const texts = { rawText: `zebra${index}`, finalText: '', model: '' }
    const entry = { sessionId: `h${index}`, createdAt, target: {}, state: 'done', ...texts }
    stores.history.append(historyEntrySchema.parse(entry))
  }
}

function deleteTexts() {
  for (let index = 0; index < 100; index++) stores.notes.softDelete(`n${index}`)
  stores.notes.emptyTrash()
  stores.history.clear()
}

/**
 * Reading as `latin1` turns every byte into one character, so binary files can be searched. The
 * second pattern also finds a word of which only the beginning is left.
 */
const readable = () =>
  readdirSync(folder).filter(name => /zebra|\bzeb/.test(readFileSync(path.join(folder, name), 'latin1')))

test('permanently deleted texts soon disappear from all files, while the application is running', async () => {
  writeTexts()
  // Proves that the search finds the texts while they exist; otherwise the empty result below
  // would mean nothing.
  expect(readable()).not.toEqual([])
  deleteTexts()
  const readableLater = () => {
    vi.advanceTimersByTime(10_000)
    return readable()
  }
  await expect.poll(readableLater).toEqual([])
})

test('texts that an earlier version deleted disappear when this version first quits', () => {
  const db = stores.database.openDatabase()
  db.pragma('secure_delete = OFF')
  // With the value 0, `isOverwrittenInIndex` returns false, so closing the database runs the
  // clean-up.
  db.exec(`INSERT INTO notes_fts (notes_fts, rank) VALUES ('secure-delete', 0)`)
  writeTexts()
  deleteTexts()
  stores.notes.append({ ...note(0), finalText: '<p>a text that stays</p>' })
  // Moves everything into the main file, so that the remains are found there and not in the log.
  db.pragma('wal_checkpoint(TRUNCATE)')
  expect(readable()).toEqual(['nuv.db'])

  stores.database.closeDatabase()
  expect(readable()).toEqual([])
  open()
  expect(stores.notes.findById('n0')).toMatchObject({ finalText: '<p>a text that stays</p>' })
})

test('the search index stays intact while notes grow, shrink and are deleted', async () => {
  for (let round = 0; round < 300; round++) {
    // Five ids take turns: rounds 0 to 4 give n0, n2, n4, n1 and n3. From round 5 on, a note that
    // still exists is replaced by a longer or shorter one.
    const id = `n${(round * 7) % 5}`
    const text = `zebra${round} ${'and more '.repeat((round * round * 31) % 300)}`
    stores.notes.append({ ...note(0), sessionId: id, finalText: text })
    if (round % 4 === 0) stores.notes.remove(id)
  }
  const db = stores.database.openDatabase()
  db.exec(`INSERT INTO notes_fts (notes_fts) VALUES ('integrity-check')`)
  // Round 299 is no multiple of 4, so its note wasn't removed.
  expect(await stores.notes.searchNotes('zebra299')).toHaveLength(1)
})
