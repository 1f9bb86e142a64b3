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

  takenOutIds(before: string): string[] {
    return this.resolveDb().prepare<[string], string>(`SELECT id ${TAKEN_OUT}`).pluck().all(before)
  }

  findUnused(attachmentId: string, before: string): StoredAttachment | null {
    const row = this.resolveDb()
      .prepare<[string, string], AttachmentRow>(
        // A text into which it was copied may still lead there.
        `SELECT attachments.* ${TAKEN_OUT} AND id = ?
           AND NOT EXISTS (SELECT 1 FROM notes WHERE instr(final_text, attachments.id) > 0)`,
      )
      .get(before, attachmentId)
    return row ? { sessionId: row.session_id, filePath: row.file_path } : null
  }
}

const TAKEN_OUT = `
  FROM attachments JOIN notes USING (session_id)
  WHERE attachments.deleted_at < ? AND notes.deleted_at IS NULL`
