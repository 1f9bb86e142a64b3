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

  /** By name; only ASCII letters are compared without their case. The same object as before when nothing changed. */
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

  /** The foreign key takes the notes out of the folder, those in the trash too. */
  remove(folderId: string): void {
    this.resolveDb().prepare('DELETE FROM folders WHERE id = ?').run(folderId)
  }
}
