import { isNamedIn } from '#shared/notes/named-attachments'
import type { NoteAttachment } from '#shared/notes/records'
import type { DatabaseResolver } from './connection'
import { type AttachmentRow, attachmentRowToEntry, insertAttachment } from './note-rows'
import type { AttachmentLookup, AttachmentsStore, StoredAttachment } from './stores'

/** Single attachments. With their note they go to the trash and back through the notes repository. */
export class AttachmentsRepository implements AttachmentsStore {
  constructor(private readonly resolveDb: DatabaseResolver) {}

  findById(attachmentId: string): AttachmentLookup | null {
    const row = this.resolveDb()
      .prepare<[string], AttachmentRow & { note_deleted_at: string | null }>(
        `SELECT attachments.*, notes.deleted_at AS note_deleted_at
         FROM attachments JOIN notes USING (session_id) WHERE id = ?`,
      )
      .get(attachmentId)
    if (!row) return null
    return {
      attachment: attachmentRowToEntry(row),
      sessionId: row.session_id,
      deletedAt: row.deleted_at,
      isNoteInTrash: row.note_deleted_at !== null,
    }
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

  storedIds(): string[] {
    return this.resolveDb().prepare<[], string>('SELECT id FROM attachments').pluck().all()
  }

  findUnused(attachmentId: string, since: string): StoredAttachment | null {
    const db = this.resolveDb()
    const row = db
      .prepare<[string, string, string], AttachmentRow & { final_text: string }>(
        `SELECT attachments.*, notes.final_text FROM attachments JOIN notes USING (session_id)
         WHERE id = ? AND attachments.created_at < ? AND notes.updated_at < ?`,
      )
      .get(attachmentId, since, since)
    if (!row || isNamedIn(row.final_text, { id: row.id, fileName: row.file_name })) return null
    // A text into which it was copied may still lead here.
    const isCopied = db.prepare('SELECT 1 FROM notes WHERE instr(final_text, ?) > 0').get(attachmentId)
    return isCopied ? null : { sessionId: row.session_id, filePath: row.file_path }
  }
}
