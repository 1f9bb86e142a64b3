import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AttachmentsRepository } from './attachments-repository'
import { openInMemoryDatabase } from './connection'
import { HistoryRepository } from './history-repository'
import { importLegacyJsonStores } from './legacy-import'
import { NotesRepository } from './notes-repository'

const createdAt = '2025-01-01T00:00:00.000Z'
const noteItem = { sessionId: 'n', createdAt, rawText: '', finalText: '<p>Grocery list</p>' }
const historyItem = {
  sessionId: 'h',
  createdAt,
  target: {},
  state: 'done',
  rawText: '',
  finalText: '',
  model: '',
}
const attachment = (id: string) => ({ id, kind: 'file', fileName: id, filePath: id, createdAt })

let db: Database
let folder: string
const info = vi.fn()
const warn = vi.fn()

beforeEach(() => {
  db = openInMemoryDatabase()
  folder = mkdtempSync(path.join(tmpdir(), 'legacy-import-'))
  vi.resetAllMocks()
})
afterEach(() => {
  db.close()
  rmSync(folder, { recursive: true })
})

function write(name: string, content: unknown) {
  writeFileSync(path.join(folder, name), typeof content === 'string' ? content : JSON.stringify(content))
}

const run = () =>
  importLegacyJsonStores(db, folder, {
    now: () => new Date('2026-01-02T03:04:05.678Z'),
    logger: { ...console, info, warn },
  })

test('notes and history are imported once into an empty database, and a search finds them', async () => {
  write('notes.json', [
    { ...noteItem, attachments: [attachment('a')] },
    { ...noteItem, finalText: 'a copy', attachments: [attachment('a'), attachment('b')] },
    { broken: true },
  ])
  write('history.json', [historyItem])
  const notesBackup = path.join(folder, 'notes.json.migrated-2026-01-02T03-04-05-678Z.bak')
  const historyBackup = path.join(folder, 'history.json.migrated-2026-01-02T03-04-05-678Z.bak')
  expect(run()).toEqual({ notesImported: 1, historyImported: 1, notesBackup, historyBackup })
  expect(info).toHaveBeenCalledExactlyOnceWith('[nuv][db] imported 1 note(s) + 1 history entries from JSON')
  expect(JSON.parse(readFileSync(notesBackup, 'utf8'))).toHaveLength(3)

  const notes = new NotesRepository(() => db)
  expect(await notes.searchNotes('grocery')).toMatchObject([{ sessionId: 'n' }])
  expect(notes.findById('n')?.attachments.map(({ id }) => id)).toEqual(['a', 'b'])
  expect(new HistoryRepository(() => db).list()).toMatchObject([{ sessionId: 'h', hasAudio: true }])

  expect(run()).toEqual({ notesImported: 0, historyImported: 0, notesBackup: null, historyBackup: null })
  expect(info).toHaveBeenCalledOnce()
})

test('a database with notes of its own imports no more, and logs which file it has left', () => {
  new NotesRepository(() => db).list()
  write('notes.json', [noteItem])
  write('history.json', [historyItem])
  expect(run()).toMatchObject({ notesImported: 0, historyImported: 1 })
  expect(readdirSync(folder)).toContain('notes.json')
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(path.join(folder, 'notes.json')))
})

test.each([['{'], ['{}'], ['[]'], ['[{}]']])('a file that holds %s stays where it is', content => {
  write('notes.json', content)
  expect(run()).toMatchObject({ notesImported: 0, notesBackup: null })
  expect(readdirSync(folder)).toEqual(['notes.json'])
})

test('an attachment belongs to one existing note, and is found until it is deleted', () => {
  write('notes.json', [{ ...noteItem, attachments: [attachment('a')] }])
  run()
  const attachments = new AttachmentsRepository(() => db)
  const { attachment: stored } = attachments.findById('a')!
  expect(stored).toMatchObject({
    id: 'a',
    kind: 'file',
    mimeType: 'application/octet-stream',
    sizeBytes: null,
  })
  new NotesRepository(() => db).softDelete('n', createdAt)
  expect(attachments.findById('a')).toEqual({ attachment: stored, sessionId: 'n' })
  expect(() => attachments.insert('n', stored)).toThrow('UNIQUE')
  expect(() => attachments.insert('unknown', { ...stored, id: 'b' })).toThrow('FOREIGN KEY')
  expect(attachments.hardDelete('a')).toEqual(stored)
  expect(attachments.hardDelete('a')).toBeNull()
  expect(attachments.findById('a')).toBeNull()
})
