import type { FolderEntry } from '#shared/records/notes'
import type { DatabaseResolver } from './connection'
import { ListCache } from './list-cache'
import { type FoldersStore, normalizeFolderName } from './stores'

let createdFolders = 0

export class FoldersRepository implements FoldersStore {
  private readonly folders = new ListCache<FolderEntry>(['folders'])

  constructor(
    private readonly resolveDb: DatabaseResolver,
    private readonly now = () => new Date(),
  ) {}

  /** By name; only ASCII letters are compared without their case. */
  list(): FolderEntry[] {
    const db = this.resolveDb()
    return this.folders.get(db, () =>
      db
        .prepare<[], FolderEntry>(
          'SELECT id, name, created_at AS createdAt FROM folders ORDER BY name COLLATE NOCASE',
        )
        .all(),
    )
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

  /** The foreign key takes the notes out of the folder, those in the trash too. */
  remove(folderId: string): void {
    this.resolveDb().prepare('DELETE FROM folders WHERE id = ?').run(folderId)
  }
}
