import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type HistoryEntry, historyEntrySchema } from '#shared/history/records'
import type { NoteEntry } from '#shared/notes/records'
import { NOTE_NOT_FOUND, WELCOME_NOTE_ID } from '#shared/notes/requests'
import { createStores, type FallbackStores } from './index'
import { buildWelcomeNoteHtml } from './welcome-note'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'stores-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

function start(): FallbackStores {
  return createStores({
    userDataFolder: folder,
    interfaceLanguage: () => 'en',
    forceFiles: true,
  }) as FallbackStores
}

function note(sessionId: string, createdAt = '2026-01-01T00:00:00.000Z'): NoteEntry {
  return {
    sessionId,
    createdAt,
    rawText: '',
    finalText: 'text',
    hasAudio: true,
    colorTag: 'blue',
    attachments: [],
  }
}

function entry(sessionId: string, createdAt = '2026-01-01T00:00:00.000Z'): HistoryEntry {
  const texts = { rawText: 'raw', finalText: 'final', model: 'online-asr' }
  return historyEntrySchema.parse({ sessionId, createdAt, target: {}, state: 'done', ...texts })
}

const stored = (name: string) => JSON.parse(readFileSync(path.join(folder, name), 'utf8'))

test('all stores use the database if SQLite works, and no file is opened before its first use', () => {
  const stores = createStores({
    userDataFolder: folder,
    interfaceLanguage: () => 'en',
    logger: { ...console, info: () => {} },
  })
  expect(readdirSync(folder)).toEqual([])
  if (stores.kind !== 'database') throw new Error('no database')
  expect(stores.notes.list()).toMatchObject([{ finalText: buildWelcomeNoteHtml('en') }])
  stores.database.closeDatabase()
  expect(readdirSync(folder)).toEqual(['nuv.db'])
})

describe('without a database', () => {
  test('notes, folders and history survive a restart', async () => {
    const first = start()
    const folderEntry = await first.folders.create(' Ideas ')
    first.notes.append(note('a'))
    first.notes.updateFolder('a', folderEntry.id)
    first.history.append(entry('h'))
    await Promise.all([first.notes.flush(), first.history.flush()])

    const second = start()
    expect(await second.notes.list()).toEqual([{ ...note('a'), folderId: folderEntry.id }])
    expect(await second.history.list()).toEqual([entry('h')])
    expect(await second.folders.list()).toEqual([{ ...folderEntry, name: 'Ideas' }])
    await second.folders.remove(folderEntry.id)
    expect(await second.notes.findById('a')).toMatchObject({ folderId: null })
  })

  test('a damaged record is skipped, and kept in a copy of the file', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const damaged = [note('good'), { ...note('bad'), createdAt: 5 }]
    writeFileSync(path.join(folder, 'notes.json'), JSON.stringify(damaged))
    expect(await start().notes.list()).toEqual([note('good')])
    const copy = readdirSync(folder).find(name => name.startsWith('notes.json.broken-'))
    expect(stored(copy!)).toEqual(damaged)
    vi.restoreAllMocks()
  })

  test('a record that is stored twice exists once; a note keeps its creation time and folder', async () => {
    const { notes, history } = start()
    await notes.append(note('a'))
    await notes.updateFolder('a', 'f')
    const [again] = await notes.append({ ...note('a', '2030-01-01T00:00:00.000Z'), finalText: 'again' })
    expect(again).toEqual({ ...note('a'), finalText: 'again', folderId: 'f' })
    await history.append(entry('h'))
    expect(await history.append(entry('h'))).toHaveLength(1)
  })

  test('notes are sorted by their latest change, history entries by their creation', async () => {
    const { notes, history } = start()
    await notes.append(note('new', '2026-02-01T00:00:00.000Z'))
    await notes.append(note('old'))
    expect((await notes.list()).map(({ sessionId }) => sessionId)).toEqual(['new', 'old'])
    await notes.updateText('old', 'edited')
    expect((await notes.list()).map(({ sessionId }) => sessionId)).toEqual(['old', 'new'])

    await history.append(entry('new', '2026-02-01T00:00:00.000Z'))
    expect((await history.append(entry('old')))[0]?.sessionId).toBe('old')
    expect((await history.list())[0]?.sessionId).toBe('new')
  })

  test('a search finds the notes that contain all of its words', async () => {
    const { notes } = start()
    await notes.append({ ...note('a'), finalText: '<p>Bread &amp; butter</p>' })
    await notes.append({ ...note('b'), finalText: '<p>Bread</p>' })
    expect(await notes.searchNotes('butter  bread')).toMatchObject([{ sessionId: 'a' }])
    expect(await notes.searchNotes(' ')).toEqual([])
  })

  test('saving the text of a note that does not exist fails', async () =>
    expect(start().notes.updateText('gone', 'typed')).rejects.toThrow(NOTE_NOT_FOUND))

  test('an edited history text counts as corrected', async () => {
    const { history } = start()
    await history.append({ ...entry('h'), correctionFailed: true, outputMode: 'structure' })
    await history.updateText('h', 'edited')
    const edited = { finalText: 'edited', corrected: true, correctionFailed: false, outputMode: 'structure' }
    expect(await history.list()).toMatchObject([edited])
  })

  test('the welcome note has the interface language until it is edited', async () => {
    const { notes } = start()
    const [english, alsoEnglish] = await Promise.all([notes.list(), notes.list()])
    expect(english).toMatchObject([{ sessionId: WELCOME_NOTE_ID, finalText: buildWelcomeNoteHtml('en') }])
    expect(alsoEnglish).toEqual(english)
    expect(await notes.list('zh')).toMatchObject([{ finalText: buildWelcomeNoteHtml('zh') }])
    await notes.updateText(WELCOME_NOTE_ID, 'mine')
    await notes.seedWelcomeNote()
    expect(await notes.list('en')).toMatchObject([{ finalText: 'mine' }])
  })

  test('folders are sorted by name regardless of case, and need a name', async () => {
    const { folders } = start()
    await Promise.all(['beta', 'Alpha', 'alpha'].map(name => folders.create(name)))
    expect((await folders.list()).map(({ name }) => name)).toEqual(['Alpha', 'alpha', 'beta'])
    await expect(folders.create('  ')).rejects.toThrow('folder name cannot be empty')
  })
})
