import type { Database } from 'better-sqlite3'
import {
  type NoteAttachment,
  type NoteEntry,
  noteAttachmentSchema,
  noteColorTagSchema,
  noteEntrySchema,
} from '#shared/notes/records'

export interface NoteRow {
  session_id: string
  created_at: string
  updated_at: string | null
  raw_text: string
  final_text: string
  has_audio: number
  color_tag: string
  folder_id: string | null
  deleted_at: string | null
  recording_deleted_at: string | null
}

export interface AttachmentRow {
  id: string
  session_id: string
  kind: string
  file_name: string
  file_path: string
  mime_type: string
  size_bytes: number | null
  width: number | null
  height: number | null
  created_at: string
  deleted_at: string | null
}

const colorOrDefault = noteColorTagSchema.catch('blue')

export function noteRowToEntry(row: NoteRow, attachments: NoteAttachment[]): NoteEntry {
  return noteEntrySchema.parse({
    sessionId: row.session_id,
    createdAt: row.created_at,
    ...(row.updated_at !== null && { updatedAt: row.updated_at }),
    rawText: row.raw_text,
    finalText: row.final_text,
    hasAudio: row.has_audio === 1,
    colorTag: colorOrDefault.parse(row.color_tag),
    attachments,
    ...(row.deleted_at !== null && { deletedAt: row.deleted_at }),
    ...(row.recording_deleted_at !== null && { recordingDeletedAt: row.recording_deleted_at }),
    folderId: row.folder_id,
  })
}

export function attachmentRowToEntry(row: AttachmentRow): NoteAttachment {
  return noteAttachmentSchema.parse({
    id: row.id,
    kind: row.kind === 'image' ? 'image' : 'file',
    fileName: row.file_name,
    filePath: row.file_path,
    mimeType: row.mime_type,
    sizeBytes: row.size_bytes,
    width: row.width,
    height: row.height,
    createdAt: row.created_at,
  })
}

/**
 * Inserts a note without its attachments. `onConflict` says what happens if there is a note with the same id.
 * Returns whether a row was inserted or changed.
 */
export function insertNote(
  db: Database,
  note: NoteEntry,
  onConflict: `DO ${'NOTHING' | `UPDATE SET ${string}`}`,
): boolean {
  const { changes } = db
    .prepare(
      `INSERT INTO notes (session_id, created_at, updated_at, raw_text, final_text, has_audio, color_tag)
       VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT (session_id) ${onConflict}`,
    )
    .run(
      note.sessionId,
      note.createdAt,
      note.updatedAt ?? null,
      note.rawText,
      note.finalText,
      note.hasAudio ? 1 : 0,
      note.colorTag,
    )
  return changes > 0
}

const INSERT_ATTACHMENT = `
  INSERT INTO attachments
    (id, session_id, kind, file_name, file_path, mime_type, size_bytes, width, height, created_at)
  VALUES (@id, @sessionId, @kind, @fileName, @filePath, @mimeType, @sizeBytes, @width, @height, @createdAt)`

/** Inserts an attachment. Throws if it exists already or its note doesn't. */
export function insertAttachment(db: Database, sessionId: string, attachment: NoteAttachment): void {
  db.prepare(INSERT_ATTACHMENT).run({ ...attachment, sessionId })
}

/** Adds those attachments of a note that aren't stored yet. */
export function insertNewAttachments(db: Database, sessionId: string, attachments: NoteAttachment[]): void {
  const insert = db.prepare(`${INSERT_ATTACHMENT} ON CONFLICT (id) DO NOTHING`)
  for (const attachment of attachments) insert.run({ ...attachment, sessionId })
}

/**
 * Called before the text of a note is replaced. Marks attachments as deleted that the new text no longer
 * shows, and restores those that it shows again. An attachment that was added after the last save and isn't
 * in the new text was removed at once, so it is marked, too. Older attachments that the last text didn't show
 * either stay with the note.
 */
export function moveAttachmentsWithText(
  db: Database,
  change: { sessionId: string; finalText: string; time: string },
): void {
  db.prepare(
    `UPDATE attachments SET deleted_at = NULL
     WHERE session_id = @sessionId AND deleted_at IS NOT NULL AND instr(@finalText, id) > 0`,
  ).run(change)
  db.prepare(
    `UPDATE attachments SET deleted_at = @time FROM notes
     WHERE notes.session_id = attachments.session_id AND notes.session_id = @sessionId
       AND attachments.deleted_at IS NULL AND instr(@finalText, id) = 0
       AND (instr(final_text, id) > 0 OR attachments.created_at > updated_at)`,
  ).run(change)
}
