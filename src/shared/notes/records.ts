import { z } from 'zod'
import { NOTE_COLOR_TAGS } from './colors'
import { EXPORT_FORMATS } from './export-formats'

export const noteColorTagSchema = z.enum(NOTE_COLOR_TAGS)

export const noteAttachmentKindSchema = z.enum(['image', 'file'])
export type NoteAttachmentKind = z.infer<typeof noteAttachmentKindSchema>

export const noteAttachmentSchema = z.object({
  id: z.string(),
  kind: noteAttachmentKindSchema,
  fileName: z.string(),
  filePath: z.string(),
  mimeType: z.string().default('application/octet-stream'),
  sizeBytes: z.number().nullable().default(null),
  width: z.number().nullable().default(null),
  height: z.number().nullable().default(null),
  createdAt: z.string(),
})
export type NoteAttachment = z.infer<typeof noteAttachmentSchema>

export const noteEntrySchema = z.object({
  /** The note's id: that of the dictation that made it, `WELCOME_NOTE_ID`, or a random UUID. */
  sessionId: z.string(),
  createdAt: z.string(),
  updatedAt: z.string().optional(),
  /** The recognised text, or the text selected in a site of the parallel search; empty for other notes. */
  rawText: z.string(),
  /** The body as note HTML; plain text in old notes. */
  finalText: z.string(),
  hasAudio: z.boolean().default(true),
  colorTag: noteColorTagSchema.default('blue'),
  /** Whether the note is pinned. Only the demo workspace has pinned notes, and this is never stored. */
  isPinned: z.boolean().optional(),
  attachments: z.array(noteAttachmentSchema).default([]),
  /** Time of the deletion. Present while the note is in the trash. */
  deletedAt: z.string().optional(),
  /** Time at which the recording was deleted. Present while only the recording is in the trash. */
  recordingDeletedAt: z.string().optional(),
  folderId: z.string().nullable().optional(),
})
export type NoteEntry = z.infer<typeof noteEntrySchema>

export const folderEntrySchema = z.object({
  id: z.string(),
  name: z.string(),
  createdAt: z.string(),
})
export type FolderEntry = z.infer<typeof folderEntrySchema>

export const noteSearchRequestSchema = z.object({
  query: z.string(),
  includeTrash: z.boolean().optional(),
  limit: z.int().min(1).max(1000).optional(),
})
export type NoteSearchRequest = z.infer<typeof noteSearchRequestSchema>

export const exportNoteTextPayloadSchema = z.object({
  sessionId: z.string(),
  format: z.enum(EXPORT_FORMATS),
  /** Text to export in place of the stored one. */
  content: z.string().optional(),
})
export type ExportNoteTextPayload = z.infer<typeof exportNoteTextPayloadSchema>

export const exportNoteMarkdownBundlePayloadSchema = z.object({
  sessionId: z.string(),
  markdown: z.string(),
})
export type ExportNoteMarkdownBundlePayload = z.infer<typeof exportNoteMarkdownBundlePayloadSchema>

export const exportNotesMarkdownBatchPayloadSchema = z.object({
  /**
   * The number that the answer to the first request of an export contains. With it, these notes go to the
   * same folder, and the user isn't asked for a folder again.
   */
  batch: z.int().optional(),
  items: z
    .array(z.object({ sessionId: z.string(), markdown: z.string(), titleHint: z.string().optional() }))
    .min(1),
})
export type ExportNotesMarkdownBatchPayload = z.infer<typeof exportNotesMarkdownBatchPayloadSchema>

export const markdownImportPickSchema = z.union([
  z.object({ canceled: z.literal(true) }),
  z.object({ canceled: z.literal(false), error: z.literal('size-exceeded') }),
  z.object({
    canceled: z.literal(false),
    markdown: z.string(),
    baseDir: z.string(),
    /** The local files that the text refers to and that the import may read. */
    assetPaths: z.array(z.string()),
  }),
])
export type MarkdownImportPick = z.infer<typeof markdownImportPickSchema>
