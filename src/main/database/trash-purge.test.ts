import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openInMemoryDatabase } from './connection'
import { HistoryRepository } from './history-repository'
import { NotesRepository } from './notes-repository'
import { purgeExpiredTrash, type TrashPurgeOptions } from './trash-purge'

const now = new Date('2026-02-08T00:00:00.000Z')
const onTheDay = '2026-02-01T00:00:00.000Z'
const justBefore = '2026-01-31T23:59:59.999Z'

let db: Database
let notes: NotesRepository
let deletedFiles: string[]
const info = vi.fn()

beforeEach(() => {
  db = openInMemoryDatabase()
  notes = new NotesRepository(() => db)
  deletedFiles = []
  info.mockClear()
  const insertNote = db.prepare(`INSERT INTO notes (session_id, created_at) VALUES (?, '')`)
  for (const id of ['expired', 'recent', 'recording', 'live']) insertNote.run(id)
  notes.softDelete('expired', justBefore)
  notes.softDelete('recent', onTheDay)
  notes.softDeleteRecording('recording', justBefore)
  db.exec(`INSERT INTO history (session_id, created_at, payload_json, deleted_at)
    VALUES ('old', '', '{}', '${justBefore}'), ('new', '', '{}', '${onTheDay}')`)
})
afterEach(() => db.close())

function purge(options: Partial<TrashPurgeOptions> = {}) {
  return purgeExpiredTrash({
    notes,
    history: new HistoryRepository(() => db),
    readRetentionDays: async () => 7,
    isDemoModeActive: () => false,
    currentDemoRevision: () => 1,
    files: {
      permanentDeleteNoteRecordingFile: id => deletedFiles.push(`note recording ${id}`),
      permanentDeleteHistoryRecordingFile: id => deletedFiles.push(`history recording ${id}`),
      removeNoteAttachmentsDir: id => deletedFiles.push(`attachments ${id}`),
    },
    now: () => now,
    logger: { ...console, info, warn: () => {} },
    ...options,
  })
}

test('removes what has lain there longer than the user wants, with its files', async () => {
  expect(await purge()).toEqual({ notes: 1, history: 1, recordings: 1 })
  expect(deletedFiles).toEqual([
    'note recording expired',
    'attachments expired',
    'note recording recording',
    'history recording old',
  ])
  expect(db.prepare('SELECT session_id FROM notes').pluck().all().sort()).toEqual([
    'live',
    'recent',
    'recording',
  ])
  expect(db.prepare('SELECT session_id FROM history').pluck().all()).toEqual(['new'])
  expect(notes.findById('recording')).toMatchObject({ hasAudio: false })
  expect(notes.findById('recording')).not.toHaveProperty('recordingDeletedAt')
  expect(info).toHaveBeenCalledExactlyOnceWith(
    '[nuv][trash] purged 1 note(s), 1 history entries, 1 recording(s)',
  )
  expect(await purge()).toEqual({ notes: 0, history: 0, recordings: 0 })
  expect(info).toHaveBeenCalledOnce()
})

test.each<[string, () => Partial<TrashPurgeOptions>]>([
  ['in demo mode', () => ({ isDemoModeActive: () => true })],
  [
    'when demo mode begins while the settings are read',
    () => {
      let revision = 1
      return { currentDemoRevision: () => revision++ }
    },
  ],
  ['when the settings cannot be read', () => ({ readRetentionDays: () => Promise.reject(new Error('EIO')) })],
  ['when nobody knows what the user wants', () => ({ readRetentionDays: async () => null })],
])('keeps everything %s', async (_, options) => {
  expect(await purge(options())).toEqual({ notes: 0, history: 0, recordings: 0 })
  expect(deletedFiles).toEqual([])
  expect(notes.countDeleted()).toBe(2)
})
