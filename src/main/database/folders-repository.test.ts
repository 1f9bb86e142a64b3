import { expect, test } from 'vitest'
import { openInMemoryDatabase } from './connection'
import { FoldersRepository } from './folders-repository'

test('folders have trimmed names and unique ids, and are sorted by name', () => {
  const db = openInMemoryDatabase()
  const folders = new FoldersRepository(
    () => db,
    () => new Date(36 ** 3),
  )
  const names = ['ábc', 'Beta', ' alpha ', 'Zeta']
  const created = names.map(name => folders.create(name))
  expect(new Set(created.map(folder => folder.id)).size).toBe(4)
  expect(created[2]).toEqual({
    id: expect.stringMatching(/^folder-1000-\d+$/),
    name: 'alpha',
    createdAt: '1970-01-01T00:00:46.656Z',
  })
  expect(folders.list().map(folder => folder.name)).toEqual(['alpha', 'Beta', 'Zeta', 'ábc'])
  expect(() => folders.create('  ')).toThrow('folder name cannot be empty')
  expect(() => folders.rename(created[0]!.id, '')).toThrow('folder name cannot be empty')
  folders.rename(created[0]!.id, ' Abc')
  folders.rename('unknown', 'x')
  expect(folders.list()[0]?.name).toBe('Abc')
  db.close()
})
