import type { NoteAttachment } from '#shared/notes/records'
import type { DatabaseResolver } from './connection'
import { type AttachmentRow, attachmentRowToEntry, insertAttachment } from './note-rows'
import type { AttachmentLookup, AttachmentsStore } from './stores'

/** Single attachments. With their note they go to the trash and back through the notes repository. */
export class AttachmentsRepository implements AttachmentsStore {
  constructor(private readonly resolveDb: DatabaseResolver) {}

  findById(attachmentId: string): AttachmentLookup | null {
    const row = this.resolveDb()
      .prepare<[string], AttachmentRow>('SELECT * FROM attachments WHERE id = ?')
      .get(attachmentId)
    return row
      ? { attachment: attachmentRowToEntry(row), sessionId: row.session_id, deletedAt: row.deleted_at }
      : null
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
}
