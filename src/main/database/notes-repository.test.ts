import type { Database } from 'better-sqlite3'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { NoteAttachment, NoteEntry } from '#shared/notes/records'
import { NOTE_NOT_FOUND, WELCOME_NOTE_ID } from '#shared/notes/requests'
import { AttachmentsRepository } from './attachments-repository'
import { openInMemoryDatabase } from './connection'
import { FoldersRepository } from './folders-repository'
import { GrowingIndex } from './notes-index'
import { NotesRepository } from './notes-repository'
import { buildWelcomeNoteHtml } from './welcome-note'

let db: Database
let notes: NotesRepository
const warn = vi.fn()
const logger = { ...console, warn }

beforeEach(() => {
  db = openInMemoryDatabase()
  notes = new NotesRepository(() => db, { interfaceLanguage: () => 'en', logger })
  warn.mockClear()
})
afterEach(() => db.close())

function note(sessionId: string, changes: Partial<NoteEntry> = {}): NoteEntry {
  return {
    sessionId,
    createdAt: '2026-01-01T00:00:00.000Z',
    rawText: '',
    finalText: `<p>text of ${sessionId}</p>`,
    hasAudio: true,
    colorTag: 'blue',
    attachments: [],
    ...changes,
  }
}

function attachment(id: string): NoteAttachment {
  return {
    id,
    kind: 'image',
    fileName: `${id}.png`,
    filePath: `/attachments/${id}.png`,
    mimeType: 'image/png',
    sizeBytes: 12,
    width: 3,
    height: 4,
    createdAt: '2026-01-02T00:00:00.000Z',
  }
}

const ids = (entries: { sessionId: string }[]) => entries.map(entry => entry.sessionId)
const found = async (query: string, options?: object) => ids(await notes.searchNotes(query, options))

describe('notes', () => {
  test('come back as they were stored, the latest change first', () => {
    notes.append(note('old', { attachments: [attachment('a'), attachment('b')] }))
    notes.append(note('new', { createdAt: '2026-03-01T00:00:00.000Z', colorTag: 'red', hasAudio: false }))
    const edited = note('edited', { updatedAt: '2026-02-01T00:00:00.000Z', rawText: 'raw' })
    expect(notes.append(edited)).toStrictEqual([
      note('new', {
        createdAt: '2026-03-01T00:00:00.000Z',
        colorTag: 'red',
        hasAudio: false,
        folderId: null,
      }),
      { ...edited, folderId: null },
      note('old', { attachments: [attachment('a'), attachment('b')], folderId: null }),
    ])
  })

  test('keep their creation time, folder and place in the trash when they are stored again', () => {
    const { id: folderId } = new FoldersRepository(() => db).create('Ideas')
    notes.append(note('a'))
    notes.updateFolder('a', folderId)
    notes.softDelete('a')
    notes.append(note('a', { createdAt: '2030-01-01T00:00:00.000Z', finalText: 'again' }))
    expect(notes.findById('a')).toBeNull()
    expect(notes.listDeleted()).toMatchObject([
      { finalText: 'again', folderId, createdAt: '2026-01-01T00:00:00.000Z' },
    ])
  })

  test('all have their attachments, even in a long list', () => {
    const insert = db.prepare(
      `INSERT INTO notes (session_id, created_at) VALUES (?, '2026-01-01T00:00:00.000Z')`,
    )
    const attachments = new AttachmentsRepository(() => db)
    for (let i = 0; i < 1001; i++) {
      insert.run(`n${i}`)
      attachments.insert(`n${i}`, attachment(`a${i}`))
    }
    expect(notes.list().every(entry => entry.attachments[0]?.id === entry.sessionId.replace('n', 'a'))).toBe(
      true,
    )
  })

  test('that cannot be read are skipped and logged once, and stay in the database', () => {
    notes.append(note('good'))
    notes.append(note('bad'))
    notes.append(note('odd colour'))
    db.prepare('UPDATE notes SET final_text = ? WHERE session_id = ?').run(Buffer.from('??'), 'bad')
    db.prepare('UPDATE notes SET color_tag = ? WHERE session_id = ?').run('pink', 'odd colour')
    notes.list()
    expect(notes.list()).toMatchObject([{ sessionId: 'good' }, { sessionId: 'odd colour', colorTag: 'blue' }])
    expect(warn.mock.calls).toEqual([['[nuv][db] skipped unreadable row of notes: bad']])
    expect(db.prepare('SELECT COUNT(*) FROM notes').pluck().get()).toBe(3)
  })

  test('stay pinned as long as their in-memory database exists, and come first', () => {
    notes.append(note('a'))
    notes.append(note('b', { createdAt: '2026-02-01T00:00:00.000Z' }))
    new NotesRepository(() => db).pinInMemory('a')
    expect(notes.list()).toMatchObject([{ sessionId: 'a', isPinned: true }, { sessionId: 'b' }])
    expect(notes.findById('a')?.isPinned).toBe(true)
  })
})

describe('the trash', () => {
  test('holds a note with its recording and attachments, and all of them can be restored', () => {
    notes.append(note('a', { attachments: [attachment('x')] }))
    notes.softDelete('a', '2026-05-01T00:00:00.000Z')
    expect(notes.list()).toEqual([])
    expect(notes.countDeleted()).toBe(1)
    expect(notes.listDeleted()).toMatchObject([
      {
        deletedAt: '2026-05-01T00:00:00.000Z',
        recordingDeletedAt: '2026-05-01T00:00:00.000Z',
        attachments: [{ id: 'x' }],
      },
    ])
    notes.restore('a')
    expect(notes.list()).toStrictEqual([note('a', { attachments: [attachment('x')], folderId: null })])
  })

  test('gives a note back its recording, even if that was deleted earlier, and adds none to a note without one', () => {
    notes.append(note('recorded'))
    notes.append(note('written', { hasAudio: false }))
    notes.softDeleteRecording('recorded')
    for (const id of ['recorded', 'written']) {
      notes.softDelete(id)
      notes.softDelete(id)
      notes.restore(id)
    }
    expect(notes.findById('recorded')).toStrictEqual(note('recorded', { folderId: null }))
    expect(notes.findById('written')).toStrictEqual(note('written', { hasAudio: false, folderId: null }))
  })

  test('gives a note back without a folder if that was deleted meanwhile', () => {
    const folders = new FoldersRepository(() => db)
    const { id } = folders.create('Ideas')
    notes.append(note('a'))
    notes.updateFolder('a', id)
    notes.softDelete('a')
    folders.remove(id)
    notes.restore('a')
    expect(notes.findById('a')?.folderId).toBeNull()
  })

  test('loses permanently deleted notes, and so does the search index', () => {
    for (const id of ['a', 'b', 'c', 'd']) notes.append(note(id, { attachments: [attachment(`${id}1`)] }))
    notes.softDelete('a')
    notes.softDelete('b')
    expect(notes.emptyTrash().sessionIds.sort()).toEqual(['a', 'b'])
    expect(notes.hardDelete('c')).toEqual({ attachmentIds: ['c1'] })
    expect(db.prepare('SELECT session_id FROM notes_fts').pluck().all()).toEqual(['d'])
    notes.clear()
    expect(db.prepare('SELECT COUNT(*) FROM note_fts_rows').pluck().get()).toBe(0)
    notes.append(note('e'))
    expect(db.prepare('SELECT session_id FROM notes_fts').pluck().all()).toEqual(['e'])
  })
})

describe('search', () => {
  beforeEach(() => {
    notes.append(note('chinese', { finalText: '<p>今天开会</p><p>讨论会议纪要 100%</p>' }))
    notes.append(note('english', { finalText: '<p>R&amp;D said "ship it" 😀x</p>' }))
    notes.append(note('rare', { finalText: '<p>𠮷野</p>' }))
    notes.append(note('other alphabets', { finalText: '<p>Встреча в Москве, İş, ılık, ως</p>' }))
  })

  test.each([
    ['会议纪', ['chinese']],
    ['会议', ['chinese']],
    ['议', ['chinese']],
    ['开会', ['chinese']],
    ['R&D', ['english']],
    ['r&d SHIP', ['english']],
    ['"ship', ['english']],
    ['sh it', ['english']],
    ['😀', ['english']],
    ['😀x', ['english']],
    ['𠮷野', ['rare']],
    ['野', ['rare']],
    ['встреча В москве', ['other alphabets']],
    ['İŞ ıl ΩΣ', ['other alphabets']],
    ['ış', []],
    ['0%', ['chinese']],
    ['_%', []],
    ['会议 R&D', []],
    ['  ', []],
  ])('%s finds %j', async (query, expected) => expect(await found(query)).toEqual(expected))

  test('finds edited texts, and notes in the trash only on request', async () => {
    notes.updateText('english', '<p>rewritten</p>')
    expect(() => notes.updateText('unknown', '<p>rewritten</p>')).toThrow(NOTE_NOT_FOUND)
    expect(await found('R&D')).toEqual([])
    expect(await found('rewritten')).toEqual(['english'])
    notes.softDelete('english')
    expect(await found('rewritten')).toEqual([])
    expect(await found('rewritten', { includeTrash: true })).toEqual(['english'])
  })

  test.each([
    [0, 1],
    [2, 2],
    [5000, 3],
  ])('with a limit of %i finds %i of three notes', async (limit, count) => {
    for (const id of ['chinese', 'english', 'rare']) notes.updateText(id, 'common text')
    expect(await found('common', { limit })).toHaveLength(count)
    expect(await found('co', { limit })).toHaveLength(count)
  })

  test('finds notes that are missing from the index or were indexed by an earlier version, and indexes them', async () => {
    db.exec(`
      DELETE FROM notes_fts; DELETE FROM note_fts_rows;
      INSERT INTO notes_fts (rowid, plain_text, session_id) VALUES (1, 'R&amp;D', 'english'), (2, 'R&amp;D', 'english');
      INSERT INTO note_fts_rows VALUES ('english', 1), ('rare', 9)`)
    const findThem = async () => {
      expect(await found('r&d')).toEqual(['english'])
      expect(await found('R&amp;D')).toEqual([])
      expect(await found('纪要')).toEqual(['chinese'])
      expect(await found('野', { limit: 1 })).toEqual(['rare'])
    }
    await findThem()
    await vi.waitFor(() => expect(new GrowingIndex(db, logger).unindexed.size).toBe(0))
    await findThem()
  })

  test.each([
    [
      'many short words',
      `${Array.from({ length: 1_100 }, (_, index) => (index + 36).toString(36)).join(' ')} 尾`,
    ],
    ['a long word and a short one', `${'会议'.repeat(30_000)}尾 ab`],
  ])('for a pasted text of %s finds only the note that contains all of it', async (_, text) => {
    notes.updateText('english', `<p>${text}</p>`)
    notes.updateText('chinese', `<p>${text.replace('尾', '')}</p>`)
    expect(await found(text)).toEqual(['english'])
  })
})

describe('the welcome note', () => {
  const welcome = () => notes.findById(WELCOME_NOTE_ID)?.finalText

  test('is added for a user without notes, and has the interface language until it is edited', async () => {
    expect(notes.list('zh')).toMatchObject([{ finalText: buildWelcomeNoteHtml('zh'), hasAudio: false }])
    notes.list('en')
    expect(welcome()).toBe(buildWelcomeNoteHtml('en'))
    expect(await found('Welcome to notes')).toEqual([WELCOME_NOTE_ID])
    notes.updateText(WELCOME_NOTE_ID, 'mine')
    notes.list('zh')
    expect(welcome()).toBe('mine')
  })

  test('keeps its language when another note is stored or removed', () => {
    notes.list()
    notes.append(note('a'))
    notes.remove('a')
    expect(welcome()).toBe(buildWelcomeNoteHtml('en'))
  })

  test('is added again only on request, or at the next start if no notes are left', () => {
    notes.append(note('a'))
    notes.remove('a')
    expect(notes.list()).toEqual([])
    expect(new NotesRepository(() => db).list()).toHaveLength(1)
    notes.softDelete(WELCOME_NOTE_ID)
    notes.seedWelcomeNote()
    expect(notes.list()).toEqual([])
  })

  test('is completely translated into English', () => {
    expect(buildWelcomeNoteHtml('en')).not.toMatch(/\p{Script=Han}/u)
  })
})
