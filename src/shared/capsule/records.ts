/*
 * Defines the state of the capsule and the records of a note drag as zod schemas, with each type
 * inferred from its schema so that the two can't drift apart. A drag is described by a payload,
 * which holds the texts and files, and its end by a result, which holds the transport, outcome and
 * target. Defaults turn sparse input into complete records.
 */
import { z } from 'zod'
import { insertTargetStateSchema } from '../dictation/records'
import { pointSchema } from '../geometry'
import { NOTE_COLOR_FILTERS } from '../notes/colors'

/**
 * `peek`: the capsule is opening, or a page has opened it. `pinned`: the hotkey has opened it, and the next
 * press closes it.
 */
export const capsuleModeSchema = z.enum(['hidden', 'peek', 'pinned', 'dragging'])
export type CapsuleMode = z.infer<typeof capsuleModeSchema>

/**
 * Shares its values with the colour filters of the notes. `all` has to remain among them, as the
 * state below uses it as default.
 */
export const capsuleFilterSchema = z.enum(NOTE_COLOR_FILTERS)

/**
 * Every field has a default: parsing `{}` gives a hidden capsule with the filter `all`, no
 * selection and the target status `unavailable`.
 */
export const capsuleStateSchema = z.object({
  mode: capsuleModeSchema.default('hidden'),
  filter: capsuleFilterSchema.default('all'),
  selectedNoteId: z.string().nullable().default(null),
  draggingNoteId: z.string().nullable().default(null),
  /** The application that had the focus when the capsule opened. */
  capturedTarget: insertTargetStateSchema.nullable().default(null),
  targetStatus: z.enum(['editable', 'not-editable', 'secure-field', 'unavailable']).default('unavailable'),
  errorMessage: z.string().nullable().default(null),
})
export type CapsuleState = z.infer<typeof capsuleStateSchema>
export type CapsuleTargetStatus = CapsuleState['targetStatus']

// Types for notes that the user drags out of the capsule.

export const dragIntentSchema = z.enum(['content', 'file-bundle'])
export type DragIntent = z.infer<typeof dragIntentSchema>

export const dragTransportSchema = z.enum(['gesture-only', 'native-content', 'native-file'])
export type DragTransport = z.infer<typeof dragTransportSchema>

export const dragTargetKindSchema = z.enum(['unknown', 'editor', 'dropzone', 'composer'])
export type DragTargetKind = z.infer<typeof dragTargetKindSchema>

export const nativeDragOutcomeSchema = z.enum([
  'dropped',
  'cancelled',
  'rejected',
  'fallback-inserted',
  'failed',
])
export type NativeDragOutcome = z.infer<typeof nativeDragOutcomeSchema>

export const nativeDragFileRoleSchema = z.enum([
  'attachment',
  'embedded-image',
  'html-export',
  'markdown-export',
  'text-export',
])
export type NativeDragFileRole = z.infer<typeof nativeDragFileRoleSchema>

export const nativeDragFileSchema = z.object({
  path: z.string(),
  displayName: z.string(),
  mimeType: z.string().default('application/octet-stream'),
  role: nativeDragFileRoleSchema.default('attachment'),
})
export type NativeDragFile = z.infer<typeof nativeDragFileSchema>

/**
 * Only `noteId` is required. `intent` isn't derived from `files`: a payload that has files but no
 * intent is parsed as `content`.
 */
export const nativeDragPayloadSchema = z.object({
  noteId: z.string(),
  intent: dragIntentSchema.default('content'),
  plainText: z.string().default(''),
  html: z.string().default(''),
  rtf: z.string().default(''),
  composerText: z.string().default(''),
  previewText: z.string().default(''),
  files: z.array(nativeDragFileSchema).default([]),
})
/**
 * The type after parsing, in which fields with defaults are required. Code that builds a payload
 * without the schema must set all of them, with empty strings for absent texts.
 */
export type NativeDragPayload = z.infer<typeof nativeDragPayloadSchema>

/**
 * `outcome` has no default, so a result that doesn't say how the drag ended is rejected.
 */
export const nativeDragResultSchema = z.object({
  transport: dragTransportSchema.default('gesture-only'),
  outcome: nativeDragOutcomeSchema,
  targetKind: dragTargetKindSchema.default('unknown'),
  dropPoint: pointSchema.nullable().default(null),
  target: insertTargetStateSchema.nullable().default(null),
  errorMessage: z.string().nullable().default(null),
})
export type NativeDragResult = z.infer<typeof nativeDragResultSchema>
