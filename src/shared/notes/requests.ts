import type { AppSnapshot } from '../snapshot/records'
import type { TextChange } from '../text/text-change'
import type { NoteColorTag } from './colors'
import type {
  ExportNoteMarkdownBundlePayload,
  ExportNotesMarkdownBatchPayload,
  ExportNoteTextPayload,
  MarkdownImportPick,
  NoteAttachment,
  NoteEntry,
  NoteSearchRequest,
} from './records'

/** The note that tells a new user what notes are for. */
export const WELCOME_NOTE_ID = 'nuv-welcome-note'

/** The message of a request about a note that is not there. */
export const NOTE_NOT_FOUND = 'Note not found'

export interface AddAttachmentRequest {
  sessionId: string
  fileName: string
  mimeType?: string
  /** A path that a file picker gave. */
  sourcePath?: string
  sourceBuffer?: Uint8Array
}

export type AttachmentRefusal =
  | 'blocked-extension'
  | 'source-not-permitted'
  | 'source-missing'
  | 'size-exceeded'
  | 'sqlite-required'
  | 'insert-failed'

export type AddAttachmentResult =
  { ok: true; attachment: NoteAttachment; snapshot: AppSnapshot } | { ok: false; reason: AttachmentRefusal }

export interface AttachmentRequest {
  sessionId: string
  attachmentId: string
}

/** Gives a note a file of its own that is the same as that of another note. */
export interface CopyAttachmentRequest {
  sessionId: string
  source: AttachmentRequest
}

export interface CorrectTextRequest {
  text: string
  /** "correction" and "note-polish" stream their result. */
  mode: string
}

export interface MarkdownExport {
  /** False when the user has chosen no folder. */
  ok: boolean
  /** Attachments that could not be copied: the links to them lead nowhere. */
  missingFiles?: number
}

export interface NoteTextChange {
  sessionId: string
  change: TextChange
  /** Tells which text the change was made of. */
  of: { updatedAt?: string; length: number }
}

export interface NoteRequests {
  createNote(): AppSnapshot
  updateNoteText(request: { sessionId: string; finalText: string }): AppSnapshot
  /** Null when the stored text is no longer the one that the change belongs to. */
  changeNoteText(request: NoteTextChange): AppSnapshot | null
  updateNoteColor(request: { sessionId: string; colorTag: NoteColorTag }): AppSnapshot
  moveNoteToFolder(request: { sessionId: string; folderId: string | null }): AppSnapshot
  deleteNote(sessionId: string): AppSnapshot
  restoreNote(sessionId: string): AppSnapshot
  permanentDeleteNote(sessionId: string): AppSnapshot
  listDeletedNotes(): NoteEntry[]
  searchNotes(request: NoteSearchRequest): { sessionIds: string[] }
  emptyTrash(): AppSnapshot
  clearNotes(): AppSnapshot

  createFolder(name: string): AppSnapshot
  renameFolder(request: { id: string; name: string }): AppSnapshot
  deleteFolder(id: string): AppSnapshot

  pickAttachmentFiles(): { canceled: boolean; filePaths: string[] }
  addNoteAttachment(request: AddAttachmentRequest): AddAttachmentResult
  /**
   * For a file too large for one `sourceBuffer`: tells whether a note takes it, before its bytes are read. They are
   * then sent piece by piece, and the path that stands for them goes to `addNoteAttachment`.
   */
  beginAttachmentUpload(file: {
    fileName: string
    mimeType?: string
    sizeBytes: number
  }): { ok: true; sourcePath: string } | { ok: false; reason: AttachmentRefusal }
  /** False when there is no room for the piece, or nothing has come for too long. */
  continueAttachmentUpload(piece: { sourcePath: string; bytes: Uint8Array }): boolean
  copyNoteAttachment(request: CopyAttachmentRequest): AddAttachmentResult
  /**
   * Adds the pictures that the text on the clipboard shows as `PICTURE_FILES` to a note. Gives their new addresses in the order of
   * the text, null for what the note doesn't take. Null unless an office program has copied the text.
   */
  storeCopiedPictures(sessionId: string): (string | null)[] | null
  removeNoteAttachment(request: AttachmentRequest): AppSnapshot
  /** `reason` is a code, or the system's own text when it can't open the file. */
  openNoteAttachment(request: AttachmentRequest): { ok: true } | { ok: false; reason: string }
  exportNoteAttachment(request: AttachmentRequest): { ok: true } | { ok: false; reason: string }

  deleteNoteRecording(sessionId: string): AppSnapshot
  restoreNoteRecording(sessionId: string): AppSnapshot
  exportNoteRecordings(sessionIds: string[]): { exported: number }

  pickMarkdownNote(): MarkdownImportPick
  exportNoteText(request: ExportNoteTextPayload): { ok: boolean }
  exportNoteMarkdownBundle(request: ExportNoteMarkdownBundlePayload): MarkdownExport
  exportNotesMarkdownBatch(request: ExportNotesMarkdownBatchPayload): MarkdownExport & {
    exported: number
    batch?: number
    /** Then the notes that were still to come are not there. */
    isDiskFull?: boolean
  }

  correctText(request: CorrectTextRequest): { text: string }
  cancelCorrectText(): void
}
