import { z } from 'zod'
import {
  countCharacters,
  EARLIEST_REMINDER,
  LATEST_REMINDER,
  MAX_INFERENCE_TEXT_CHARACTERS,
  MAX_TODO_NOTES_CHARACTERS,
  MAX_TODO_TITLE_CHARACTERS,
} from './limits'

const countSchema = z.int().nonnegative()
const todoIdSchema = z.string().regex(/^[A-Za-z0-9_-]{1,64}$/)
const localRevisionSchema = z.int().positive()

const timeWithOffsetSchema = z.iso.datetime({ offset: true })
/** Converts times to UTC, so that they can be compared as texts. */
const timeSchema = timeWithOffsetSchema.transform(time => new Date(time).toISOString())
const reminderTimeSchema = timeSchema.refine(time => time >= EARLIEST_REMINDER && time <= LATEST_REMINDER)

const fits = (maxCharacters: number) => (text: string) =>
  !text.includes('\0') && countCharacters(text) <= maxCharacters
const filledText = (maxCharacters: number) => z.string().trim().min(1).refine(fits(maxCharacters))

const notesSchema = z.string().refine(fits(MAX_TODO_NOTES_CHARACTERS))
const inferenceTextSchema = filledText(MAX_INFERENCE_TEXT_CHARACTERS)

// The to-do itself: its fields, its states, and how two copies are compared.

const todoStateSchema = z.enum(['open', 'done', 'deleted'])
export type TodoState = z.infer<typeof todoStateSchema>

const todoFieldsSchema = z.object({
  id: todoIdSchema,
  title: z.string().refine(fits(MAX_TODO_TITLE_CHARACTERS)),
  notes: notesSchema,
  remind_at: reminderTimeSchema.nullable(),
  completed: z.boolean(),
  is_important: z.boolean(),
  created_at: timeSchema,
  updated_at: timeSchema,
  deleted_at: timeSchema.nullable(),
  /** The back end's version of the to-do; 0 until the back end has confirmed it. */
  version: countSchema,
  /** The higher this number, the newer is the back end's copy of the to-do. */
  seq: countSchema,
  state: todoStateSchema.optional(),
})

/** `completed` and `deleted_at` follow from `state`. */
export type HelpDoTodo = Required<z.infer<typeof todoFieldsSchema>>

const DELETION_TIME_MISSING = 'A deleted task requires its deletion time'

/** Records of older versions have no `state`: it follows from `completed` and `deleted_at`. */
export const helpDoTodoSchema = todoFieldsSchema
  .refine(todo => todo.state !== 'deleted' || todo.deleted_at !== null, {
    message: DELETION_TIME_MISSING,
    path: ['deleted_at'],
  })
  .transform(todo =>
    withTodoState(todo, todo.state ?? (todo.deleted_at ? 'deleted' : todo.completed ? 'done' : 'open')),
  )

export function withTodoState(todo: Omit<HelpDoTodo, 'state'>, state: TodoState): HelpDoTodo {
  if (state === 'deleted' && todo.deleted_at === null) throw new Error(DELETION_TIME_MISSING)
  return {
    ...todo,
    state,
    completed: state === 'done',
    deleted_at: state === 'deleted' ? todo.deleted_at : null,
  }
}

/** The fields that make up the content of a to-do when two copies are compared. */
export const TODO_COMPARED_FIELDS = ['title', 'notes', 'state', 'remind_at', 'is_important'] as const
export type TodoEdits = Partial<Pick<HelpDoTodo, (typeof TODO_COMPARED_FIELDS)[number]>>

export function sameTodoContent(a: HelpDoTodo, b: HelpDoTodo): boolean {
  return TODO_COMPARED_FIELDS.every(field => a[field] === b[field])
}

const todoChangesSchema = z.object({
  title: filledText(MAX_TODO_TITLE_CHARACTERS),
  notes: notesSchema,
  remind_at: reminderTimeSchema.nullable(),
  completed: z.boolean(),
  is_important: z.boolean(),
})
export type HelpDoTodoChanges = z.infer<typeof todoChangesSchema>

// Requests to the back end, and its answers.

/** Asks the back end to turn a sentence into to-dos. */
export const helpDoInferenceRequestSchema = z.object({
  request_id: z.uuid(),
  text: inferenceTextSchema,
  timezone: z.string().min(1),
  local_now: timeWithOffsetSchema,
})
export type HelpDoInferenceRequest = z.infer<typeof helpDoInferenceRequestSchema>

export const helpDoPlanSchema = z.object({
  actions: z
    .array(
      todoChangesSchema
        .pick({ title: true, notes: true, remind_at: true })
        .extend({ type: z.literal('create_todo') }),
    )
    .max(20),
})
export type HelpDoPlan = z.infer<typeof helpDoPlanSchema>

export const helpDoChangesPageSchema = z.object({
  todos: z.array(helpDoTodoSchema),
  /** Position where the next page of changes begins. */
  cursor: countSchema,
  has_more: z.boolean(),
})
export type HelpDoChangesPage = z.infer<typeof helpDoChangesPageSchema>

// Commands of pages, and the state that pages get.

/** Identifies the copy that the user saw. A command is refused when the to-do has changed since. */
const seenCopyFields = {
  id: todoIdSchema,
  version: countSchema,
  updated_at: timeSchema,
  local_revision: localRevisionSchema.optional(),
}

export const helpDoCommandSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('infer'), text: inferenceTextSchema }),
  z.object({ kind: z.literal('create'), values: todoChangesSchema }),
  z.object({ kind: z.literal('update'), ...seenCopyFields, changes: todoChangesSchema.partial() }),
  z.object({ kind: z.literal('toggle'), ...seenCopyFields }),
  z.object({ kind: z.literal('delete'), ...seenCopyFields }),
  z.object({
    kind: z.literal('resolve'),
    id: todoIdSchema,
    local_revision: localRevisionSchema,
    choice: z.enum(['local', 'remote']),
  }),
  z.object({ kind: z.literal('sync') }),
])
export type HelpDoCommand = z.infer<typeof helpDoCommandSchema>

export type HelpDoCommandResult =
  /** `created` is the number of to-dos that were made of a sentence. */
  | { ok: true; created?: number }
  | { ok: false; reason: 'offline' | 'conflict' | 'busy' | 'expired' | 'failed' }

/** The back end's copy of a to-do in conflict. */
export type HelpDoRemote = { kind: 'record'; todo: HelpDoTodo } | { kind: 'missing' }

export type LocalTodo = HelpDoTodo & { local_revision: number }

export interface HelpDoConflict {
  local: LocalTodo
  intent: 'update' | 'delete'
  remote: HelpDoRemote
}

export interface HelpDoSnapshot {
  status: 'ready' | 'conflict' | 'offline' | 'error'
  /** The sentence that is being turned into to-dos, or for which this can be retried. */
  draft: string | null
  /** All to-dos but deleted ones, in no particular order. */
  todos: LocalTodo[]
  /** Number of to-dos with changes that the back end hasn't confirmed, not counting those in conflict. */
  pending: number
  conflicts: HelpDoConflict[]
}
