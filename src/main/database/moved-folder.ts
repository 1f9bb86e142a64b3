import type { Database } from 'better-sqlite3'

/**
 * Corrects the paths of attachments after the user's data was moved to another folder. The database stores
 * absolute paths, and on a new computer the home folder may have another name.
 */
export function followMovedFolder(db: Database, userDataFolder: string): void {
  db.prepare(
    `UPDATE attachments SET file_path = :folder || substr(file_path, instr(file_path, '/note-attachments/'))
     WHERE instr(file_path, '/note-attachments/') > 0 AND instr(file_path, :folder || '/note-attachments/') <> 1`,
  ).run({ folder: userDataFolder })
}
