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

/** The note that explains notes to a new user. */
export const WELCOME_NOTE_ID = 'nuv-welcome-note'

/** Error message of requests for a note that doesn't exist. */
export const NOTE_NOT_FOUND = 'Note not found'

export interface AddAttachmentRequest {
  sessionId: string
  fileName: string
  mimeType?: string
  /** Path of the file, from the file picker, an imported Markdown note or `beginAttachmentUpload`. */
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

/** Copies an attachment of another note, so that this note gets a file of its own. */
export interface CopyAttachmentRequest {
  sessionId: string
  source: AttachmentRequest
}

export interface CorrectTextRequest {
  text: string
  /**
   * The kind of correction. With "correction" and "note-polish" the page gets the result bit by bit, as
   * `correctTextPartial` events.
   */
  mode: string
}

export interface MarkdownExport {
  /** False when the user has cancelled the choice of a folder for the export. */
  ok: boolean
  /** Number of attachments that could not be copied. Links to them are broken. */
  missingFiles?: number
}

export interface NoteTextChange {
  sessionId: string
  change: TextChange
  /** Identifies the version of the note's text to which the change applies. */
  of: { updatedAt?: string; length: number }
}

export interface NoteRequests {
  createNote(): AppSnapshot
  updateNoteText(request: { sessionId: string; finalText: string }): AppSnapshot
  /** Changes part of a note's text. Answers with `null` when the stored text has changed in the meantime. */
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
   * Starts the upload of a file that is too large for `sourceBuffer`. Tells whether a note takes the file
   * before any of its bytes are read. The page then sends it piece by piece, and passes `sourcePath` to
   * `addNoteAttachment`.
   */
  beginAttachmentUpload(file: {
    fileName: string
    mimeType?: string
    sizeBytes: number
  }): { ok: true; sourcePath: string } | { ok: false; reason: AttachmentRefusal }
  /** Sends a piece of an attachment. Answers with false when the disk is full or the upload has timed out. */
  continueAttachmentUpload(piece: { sourcePath: string; bytes: Uint8Array }): boolean
  copyNoteAttachment(request: CopyAttachmentRequest): AddAttachmentResult
  /**
   * Attaches the pictures of the text on the clipboard (see `PICTURE_FILES`) to a note. Answers with their
   * new addresses in the order of the text, and `null` in place of each picture that can't be attached. The
   * whole answer is `null` unless a known office program has copied the text.
   */
  storeCopiedPictures(sessionId: string): (string | null)[] | null
  removeNoteAttachment(request: AttachmentRequest): AppSnapshot
  /**
   * Opens an attachment in the user's application for such files. `reason` is a code, or the system's own
   * text when it can't open the file.
   */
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
    /** The disk was full: the remaining notes were not exported. */
    isDiskFull?: boolean
  }

  correctText(request: CorrectTextRequest): { text: string }
  cancelCorrectText(): void
}
