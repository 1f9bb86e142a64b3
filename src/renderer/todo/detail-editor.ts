// The user's edits of one to-do before they are saved. Each edited field remembers the to-do that its edit
// started from. So a change that was made elsewhere meanwhile is noticed, but only if it concerns the same
// field.

import { appendSubtaskLine, joinNotes, removeSubtaskLine, toggleSubtaskLine } from '#shared/todo/notes'
import type { HelpDoTodo, HelpDoTodoChanges, LocalTodo } from '#shared/todo/records'
import type { ReducerStore } from '../base/useReducerStore'

export interface TodoDraftValues {
  title: string
  notes: string
  /** The reminder in local time, as a `datetime-local` field needs it; empty for no reminder. */
  reminder: string
  isImportant: boolean
}

type DraftField = keyof TodoDraftValues
type FieldEdit<Field extends DraftField> = { original: LocalTodo; value: TodoDraftValues[Field] }
type DraftEdits = { [Field in DraftField]?: FieldEdit<Field> }

/** `base` is the to-do as it was last received. */
export type TodoDraft =
  { phase: 'clean'; base: LocalTodo } | { phase: 'dirty'; base: LocalTodo; edits: DraftEdits }

export type TodoDetailState =
  | { phase: 'editing'; draft: TodoDraft; subtaskInput: string }
  | { phase: 'saving' | 'confirm_delete' | 'deleting'; draft: TodoDraft }

type FieldChange = { [Field in DraftField]: { field: Field; value: TodoDraftValues[Field] } }[DraftField]

/** Actions that are possible only while nothing is being saved or deleted and no question is open. */
type EditingAction =
  | ({ type: 'edit' } & FieldChange)
  | { type: 'subtask_input'; value: string }
  | { type: 'toggle_subtask' | 'remove_subtask'; lineIndex: number }
  | { type: 'add_subtask' | 'save' }
  | { type: 'reload'; todo: LocalTodo }

export type TodoDetailAction =
  EditingAction | { type: 'received'; todo: LocalTodo } | { type: 'failed' | 'delete' | 'cancel_delete' }

export type TodoDetailStore = ReducerStore<TodoDetailState, TodoDetailAction>

/** Converts a time to the format of a `datetime-local` field. */
export function toLocalDateTimeInput(time: string | null | undefined): string {
  if (!time) return ''
  const date = new Date(time)
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
}

export function todoDraftValues(todo: HelpDoTodo): TodoDraftValues {
  const { title, notes, remind_at, is_important } = todo
  return { title, notes, reminder: toLocalDateTimeInput(remind_at), isImportant: is_important }
}

export function createTodoDetailState(todo: LocalTodo): TodoDetailState {
  return editing({ phase: 'clean', base: todo })
}

export function effectiveDraftValues(draft: TodoDraft): TodoDraftValues {
  const edited = Object.entries(editsOf(draft)).map(([field, { value }]) => [field, value])
  return { ...todoDraftValues(draft.base), ...Object.fromEntries(edited) }
}

export function setDraftField<Field extends DraftField>(
  draft: TodoDraft,
  field: Field,
  value: TodoDraftValues[Field],
): TodoDraft {
  const { base } = draft
  const { [field]: edit, ...others } = editsOf(draft)
  const original = edit?.original ?? base
  const isBack = [original, base].some(todo => todoDraftValues(todo)[field] === value)
  const edits: DraftEdits = isBack ? others : { ...others, [field]: { original, value } }
  return Object.keys(edits).length > 0 ? { phase: 'dirty', base, edits } : { phase: 'clean', base }
}

/**
 * Replaces the base of a draft by the latest copy. Edited notes are merged with the new ones if possible, so
 * that ticking a subtask in the list meanwhile is no conflict.
 */
function receive(draft: TodoDraft, base: LocalTodo): TodoDraft {
  const { notes, ...edits } = editsOf(draft)
  const joined = notes ? joinNotes(notes.original.notes, notes.value, base.notes) : null
  return joined === null
    ? { ...draft, base }
    : setDraftField({ phase: 'dirty', base, edits }, 'notes', joined)
}

export type TodoEditCheck =
  { phase: 'ready'; changes: Partial<HelpDoTodoChanges> } | { phase: 'conflict' | 'invalid_reminder' }

/**
 * Returns what to change in the latest copy, or what prevents it: an invalid reminder, or a field that was
 * changed differently elsewhere.
 */
export function checkTodoEditConflicts(draft: TodoDraft, latest: HelpDoTodo): TodoEditCheck {
  const { title, notes, reminder, isImportant } = editsOf(draft)
  const edited: [field: keyof HelpDoTodoChanges, original: HelpDoTodo | undefined, value: unknown][] = [
    ['title', title?.original, title?.value.trim()],
    ['notes', notes?.original, notes?.value],
    ['remind_at', reminder?.original, reminder && reminderTime(reminder.value)],
    ['is_important', isImportant?.original, isImportant?.value],
  ]
  const changes: Partial<HelpDoTodoChanges> = {}
  for (const [field, original, value] of edited) {
    if (!original) continue
    if (value === undefined) return { phase: 'invalid_reminder' }
    if (latest[field] === value) continue
    if (latest[field] !== original[field]) return { phase: 'conflict' }
    Object.assign(changes, { [field]: value })
  }
  return { phase: 'ready', changes }
}

/** Converts the value of a `datetime-local` field to UTC: `null` when empty, `undefined` when invalid. */
function reminderTime(localDateTime: string): string | null | undefined {
  if (!localDateTime) return null
  const time = new Date(localDateTime)
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString()
}

/** Applies an action to the editor's state. Returns the same object when the action isn't possible now. */
export function todoDetailReducer(state: TodoDetailState, action: TodoDetailAction): TodoDetailState {
  const { phase, draft } = state
  switch (action.type) {
    case 'failed':
      if (phase === 'deleting') return { phase: 'confirm_delete', draft }
      return phase === 'saving' ? editing(draft) : state
    case 'received': {
      if (draft.base.local_revision === action.todo.local_revision) return state
      const received = receive(draft, action.todo)
      // The to-do has changed since the user chose to delete it, so the question is closed.
      return phase === 'confirm_delete' ? editing(received) : { ...state, draft: received }
    }
    case 'cancel_delete':
      return phase === 'confirm_delete' ? editing(draft) : state
    case 'delete':
      if (phase === 'editing') return { phase: 'confirm_delete', draft }
      return phase === 'confirm_delete' ? { phase: 'deleting', draft } : state
    default:
      return phase === 'editing' ? editDraft(state, action) : state
  }
}

type EditingState = Extract<TodoDetailState, { phase: 'editing' }>

function editDraft(state: EditingState, action: EditingAction): TodoDetailState {
  const { draft, subtaskInput } = state
  const { notes } = effectiveDraftValues(draft)
  const withNotes = (changed: string | null): EditingState =>
    changed === null ? state : { ...state, draft: setDraftField(draft, 'notes', changed) }
  switch (action.type) {
    case 'save':
      return { phase: 'saving', draft }
    case 'reload':
      return createTodoDetailState(action.todo)
    case 'edit':
      return { ...state, draft: setDraftField(draft, action.field, action.value) }
    case 'subtask_input':
      return action.value === subtaskInput ? state : { ...state, subtaskInput: action.value }
    case 'add_subtask':
      if (!subtaskInput.trim()) return state
      return { ...withNotes(appendSubtaskLine(notes, subtaskInput.trim())), subtaskInput: '' }
    case 'toggle_subtask':
      return withNotes(toggleSubtaskLine(notes, action.lineIndex))
    case 'remove_subtask':
      return withNotes(removeSubtaskLine(notes, action.lineIndex))
  }
}

const editing = (draft: TodoDraft): EditingState => ({ phase: 'editing', draft, subtaskInput: '' })
const editsOf = (draft: TodoDraft): DraftEdits => (draft.phase === 'dirty' ? draft.edits : {})
