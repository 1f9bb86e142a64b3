import { expect, test } from 'vitest'
import { openInMemoryDatabase } from './connection'
import { FoldersRepository } from './folders-repository'
import { HistoryRepository } from './history-repository'
import { NotesRepository } from './notes-repository'

test('a list is the same object until something in it has changed, whoever changed it', () => {
  const db = openInMemoryDatabase()
  const notes = new NotesRepository(() => db)
  const history = new HistoryRepository(() => db)
  const folders = new FoldersRepository(() => db)
  const before = [notes.list(), history.list(), folders.list()]
  const { id: folderId } = folders.create('Ideas')
  expect(notes.list()).toBe(before[0])
  expect(history.list()).toBe(before[1])
  expect(folders.list()).not.toBe(before[2])

  const { sessionId } = notes.list()[0]!
  notes.updateFolder(sessionId, folderId)
  expect(notes.list()).toMatchObject([{ folderId }])
  folders.remove(folderId)
  expect(notes.list()).toMatchObject([{ folderId: null }])

  const failing = db.transaction(() => {
    db.prepare(`UPDATE notes SET final_text = 'half'`).run()
    expect(notes.list()).toMatchObject([{ finalText: 'half' }])
    throw new Error('taken back')
  })
  expect(failing).toThrow('taken back')
  db.prepare(`UPDATE notes SET final_text = 'whole'`).run()
  expect(notes.list()).toMatchObject([{ finalText: 'whole' }])
  db.close()
})
