import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDemoModeStatus } from '../base/demo-state'
import { AttachmentsRepository } from '../database/attachments-repository'
import { openInMemoryDatabase } from '../database/connection'
import { HistoryRepository } from '../database/history-repository'
import { NotesRepository } from '../database/notes-repository'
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
afterEach(() => {
  getDemoModeStatus().active = false
  db.close()
})

function purge(options: Partial<TrashPurgeOptions> = {}) {
  return purgeExpiredTrash({
    stores: {
      notes,
      history: new HistoryRepository(() => db),
      attachments: new AttachmentsRepository(() => db),
    },
    readRetentionDays: async () => 7,
    readClock: async () => ({ steadySince: 0, beforeJump: 0 }),
    files: {
      permanentDeleteNoteRecordingFile: id => deletedFiles.push(`note recording ${id}`),
      permanentDeleteHistoryRecordingFile: id => deletedFiles.push(`history recording ${id}`),
      removeNoteAttachmentsDir: id => deletedFiles.push(`attachments ${id}`),
      moveNoteAttachmentFile: () => '',
    },
    now: () => now,
    logger: { ...console, info, warn: () => {} },
    ...options,
  })
}

test('a purge deletes what has been in the trash for longer than the user has set, with its files', async () => {
  expect(await purge()).toEqual({ notes: 1, history: 1, recordings: 1 })
  expect(deletedFiles).toEqual([
    'note recording expired',
    'attachments expired',
    'history recording old',
    'note recording recording',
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

test('a purge lets other work run in between, and keeps what the user restores meanwhile', async () => {
  const insertNote = db.prepare(`INSERT INTO notes (session_id, created_at, deleted_at) VALUES (?, '', ?)`)
  for (let index = 0; index < 10; index++) insertNote.run(`many ${index}`, justBefore)
  const takeOut = () => {
    notes.restore('many 9')
    notes.restoreRecording('recording')
  }
  const files = {
    permanentDeleteNoteRecordingFile: vi.fn(),
    permanentDeleteHistoryRecordingFile() {},
    removeNoteAttachmentsDir: vi.fn().mockImplementationOnce(() => setImmediate(takeOut)),
    moveNoteAttachmentFile: () => '',
  }
  expect(await purge({ files })).toEqual({ notes: 10, history: 1, recordings: 0 })
  expect(notes.findById('many 9')).not.toBeNull()
  expect(files.permanentDeleteNoteRecordingFile).not.toHaveBeenCalledWith('recording')
})

test('items that were deleted while the clock was ahead are purged when their days have passed on the correct clock', async () => {
  for (const id of ['recent', 'live']) notes.softDelete(id, '2099-01-01T00:00:00.000Z')
  notes.softDeleteRecording('recording', '2099-01-01T00:00:00.000Z')
  db.exec(`UPDATE history SET deleted_at = '2099'`)
  const purgeInDays = (days: number) =>
    purge({ now: () => new Date(now.getTime() + days * 24 * 60 * 60 * 1000) })
  expect(await purgeInDays(0)).toEqual({ notes: 1, history: 0, recordings: 0 })
  expect(await purgeInDays(7)).toEqual({ notes: 0, history: 0, recordings: 0 })
  expect(await purgeInDays(8)).toEqual({ notes: 2, history: 2, recordings: 1 })
})

test.each<[string, () => Partial<TrashPurgeOptions>]>([
  [
    'until the clock has run for as long without a jump',
    () => ({ readClock: async () => ({ steadySince: +now - 1, beforeJump: 0 }) }),
  ],
  [
    'in demo mode',
    () => {
      getDemoModeStatus().active = true
      return {}
    },
  ],
  [
    'when demo mode begins while the settings are read',
    () => ({
      async readRetentionDays() {
        getDemoModeStatus().revision++
        return 7
      },
    }),
  ],
  ['when the settings cannot be read', () => ({ readRetentionDays: () => Promise.reject(new Error('EIO')) })],
  ['when nobody knows what the user wants', () => ({ readRetentionDays: async () => null })],
])('a purge keeps everything %s', async (_, options) => {
  expect(await purge(options())).toEqual({ notes: 0, history: 0, recordings: 0 })
  expect(deletedFiles).toEqual([])
  expect(notes.countDeleted()).toBe(2)
})
