import type { NoteAttachment } from '#shared/notes/records'
import type { DatabaseResolver } from './connection'
import { type AttachmentRow, attachmentRowToEntry, insertAttachment } from './note-rows'
import type { AttachmentLookup, AttachmentsStore, StoredAttachment } from './stores'

/** Single attachments. With their note they go to the trash and back through the notes repository. */
export class AttachmentsRepository implements AttachmentsStore {
  constructor(private readonly resolveDb: DatabaseResolver) {}

  findById(attachmentId: string): AttachmentLookup | null {
    const row = this.resolveDb()
      .prepare<[string], AttachmentRow>('SELECT * FROM attachments WHERE id = ?')
      .get(attachmentId)
    return row ? { attachment: attachmentRowToEntry(row), sessionId: row.session_id } : null
  }

  insert(sessionId: string, attachment: NoteAttachment): void {
    insertAttachment(this.resolveDb(), sessionId, attachment)
  }

  hardDelete(attachmentId: string): NoteAttachment | null {
    const row = this.resolveDb()
      .prepare<[string], AttachmentRow>('DELETE FROM attachments WHERE id = ? RETURNING *')
      .get(attachmentId)
    return row ? attachmentRowToEntry(row) : null
  }

  takenOutIds(): string[] {
    return this.resolveDb().prepare<[], string>(`SELECT id ${TAKEN_OUT}`).pluck().all()
  }

  findUnused(attachmentId: string): StoredAttachment | null {
    const row = this.resolveDb()
      .prepare<[string], AttachmentRow>(
        // A note into which the file was pasted leads here until it has a copy of its own.
        `SELECT attachments.* ${TAKEN_OUT} AND id = ?
           AND NOT EXISTS (SELECT 1 FROM notes WHERE instr(final_text, attachments.id) > 0)`,
      )
      .get(attachmentId)
    return row ? { sessionId: row.session_id, filePath: row.file_path } : null
  }
}

const TAKEN_OUT = `
  FROM attachments JOIN notes USING (session_id)
  WHERE attachments.deleted_at IS NOT NULL AND notes.deleted_at IS NULL`
