import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type HistoryEntry, historyEntrySchema } from '#shared/history/records'
import { openInMemoryDatabase } from './connection'
import { HistoryRepository } from './history-repository'

let db: Database
let history: HistoryRepository
const warn = vi.fn()

beforeEach(() => {
  db = openInMemoryDatabase()
  history = new HistoryRepository(() => db, { logger: { ...console, warn } })
})
afterEach(() => db.close())

function entry(sessionId: string, createdAt = '2026-01-01T00:00:00.000Z'): HistoryEntry {
  return historyEntrySchema.parse({
    sessionId,
    createdAt,
    target: {},
    state: 'done',
    rawText: 'raw',
    finalText: 'final',
    model: 'online-asr',
    correctionFailed: true,
  })
}

const ids = (entries: { sessionId: string }[]) => entries.map(({ sessionId }) => sessionId)

test('entries come back as they were stored, the newest first', () => {
  history.append(entry('new', '2026-02-01T00:00:00.000Z'))
  expect(history.append(entry('old'))).toStrictEqual([entry('new', '2026-02-01T00:00:00.000Z'), entry('old')])
})

test('the trash holds entries until they are restored, stored again or removed', () => {
  for (const id of ['a', 'b', 'c', 'd']) history.append(entry(id))
  history.softDelete('a', '2026-03-01T00:00:00.000Z')
  history.softDelete('b', '2026-03-02T00:00:00.000Z')
  history.softDelete('c', '2026-03-03T00:00:00.000Z')
  expect(ids(history.listDeleted())).toEqual(['c', 'b', 'a'])
  expect(history.listExpired('2026-03-02T00:00:00.000Z')).toEqual([
    { sessionId: 'a', deletedAt: '2026-03-01T00:00:00.000Z' },
  ])
  history.restore('a')
  expect(ids(history.append(entry('b'))).sort()).toEqual(['a', 'b', 'd'])
  expect(history.countDeleted()).toBe(1)
  expect(history.emptyTrash()).toEqual({ sessionIds: ['c'] })
  expect(history.emptyTrash()).toEqual({ sessionIds: [] })
  expect(ids(history.remove('a')).sort()).toEqual(['b', 'd'])
})

test('an edited text counts as corrected and keeps its mode unless a new one is given', () => {
  history.append({ ...entry('a'), deliveredText: 'final' })
  history.updateText('a', 'edited')
  history.updateAudioFlag('a', false)
  history.updateAudioFlag('unknown', false)
  const edited = {
    ...entry('a'),
    finalText: 'edited',
    corrected: true,
    correctionFailed: false,
    hasAudio: false,
  }
  expect(history.list()).toStrictEqual([edited])
  history.updateText('a', 'again', 'structure')
  expect(history.list()).toStrictEqual([{ ...edited, finalText: 'again', outputMode: 'structure' }])
})

test('an unreadable entry is skipped, and stays in the database', () => {
  history.append(entry('good'))
  const insert = db.prepare(`INSERT INTO history (session_id, created_at, payload_json) VALUES (?, '', ?)`)
  insert.run('cut off', '{"sessionId":"cut')
  insert.run('incomplete', '{}')
  history.updateText('incomplete', 'text')
  expect(ids(history.list())).toEqual(['good'])
  expect(warn).toHaveBeenCalledTimes(2)
  expect(db.prepare('SELECT payload_json FROM history').pluck().all()).toContain('{}')
})
