/*
 * Stores note folders as a JSON list and sorts them by name only when they are read. Changes go
 * through `JsonList`, which runs them one after another. Deleting a folder also involves the store
 * of the notes, which refer to folders by id.
 */
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { type FolderEntry, folderEntrySchema } from '#shared/notes/records'
import { type FoldersStore, normalizeFolderName } from '../stores'
import { JsonList, patchItems } from './json-list'
import type { NotesJsonStore } from './notes'

/**
 * Ignores case and accents, so "work" and "Work" count as equal and keep their stored order.
 */
const byName = new Intl.Collator(undefined, { sensitivity: 'base' })

/** Note folders in `folders.json`, for when the database can't be used. */
export class FoldersJsonStore implements FoldersStore {
  readonly #folders: JsonList<FolderEntry>
  readonly #notes: Pick<NotesJsonStore, 'clearFolder'>

  constructor(userDataFolder: string, notes: Pick<NotesJsonStore, 'clearFolder'>) {
    this.#folders = new JsonList(path.join(userDataFolder, 'folders.json'), folderEntrySchema)
    this.#notes = notes
  }

  async list(): Promise<FolderEntry[]> {
    return (await this.#folders.read()).toSorted((a, b) => byName.compare(a.name, b.name))
  }

  async create(name: string): Promise<FolderEntry> {
    const folder = {
      id: `json-folder-${randomUUID()}`,
      name: normalizeFolderName(name),
      createdAt: new Date().toISOString(),
    }
    await this.#folders.change(folders => [...folders, folder])
    return folder
  }

  async rename(folderId: string, name: string): Promise<void> {
    const changes = { name: normalizeFolderName(name) }
    // With an unknown id, `patchItems` returns the same array, so nothing is written and no error
    // is thrown.
    await this.#folders.change(folders => patchItems(folders, folder => folder.id === folderId, changes))
  }

  async remove(folderId: string): Promise<void> {
    // Remove the folder first: if this fails, the notes still keep their place in it.
    await this.#folders.change(folders => folders.filter(folder => folder.id !== folderId))
    await this.#notes.clearFolder(folderId)
  }

  flush(): Promise<void> {
    return this.#folders.flush()
  }
}
