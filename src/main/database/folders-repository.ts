import type { FolderEntry } from '#shared/notes/records'
import { mergeListPreservingIdentity } from '#shared/snapshot/decoder'
import type { DatabaseResolver } from './connection'
import { type FoldersStore, normalizeFolderName } from './stores'

let createdFolders = 0

export class FoldersRepository implements FoldersStore {
  private listed: FolderEntry[] = []

  constructor(
    private readonly resolveDb: DatabaseResolver,
    private readonly now = () => new Date(),
  ) {}

  /** Lists the folders by name, ignoring the case of ASCII letters. Unchanged lists stay the same array. */
  list(): FolderEntry[] {
    const folders = this.resolveDb()
      .prepare<[], FolderEntry>(
        'SELECT id, name, created_at AS createdAt FROM folders ORDER BY name COLLATE NOCASE',
      )
      .all()
    this.listed = mergeListPreservingIdentity(this.listed, folders)
    return this.listed
  }

  create(name: string): FolderEntry {
    const now = this.now()
    const folder = {
      id: `folder-${now.getTime().toString(36)}-${++createdFolders}`,
      name: normalizeFolderName(name),
      createdAt: now.toISOString(),
    }
    this.resolveDb()
      .prepare('INSERT INTO folders (id, name, created_at) VALUES (@id, @name, @createdAt)')
      .run(folder)
    return folder
  }

  rename(folderId: string, name: string): void {
    this.resolveDb()
      .prepare('UPDATE folders SET name = ? WHERE id = ?')
      .run(normalizeFolderName(name), folderId)
  }

  /** Deletes the folder. Its notes stay, also those in the trash: the foreign key clears their folder. */
  remove(folderId: string): void {
    this.resolveDb().prepare('DELETE FROM folders WHERE id = ?').run(folderId)
  }
}
