// What the notes screen shows, and what runs on it. List, open note and trash are faces of one screen.
import type { NoteColorTag } from '#shared/notes/colors'
import type { FolderEntry, NoteEntry } from '#shared/notes/records'
import type { ReducerStore } from '../base/useReducerStore'
import {
  type ConfirmState,
  type ConfirmStep,
  changeConfirm,
  NOTHING_TO_CONFIRM,
} from '../widgets/confirm-state'
import {
  changeSelection,
  type ListSelection,
  type ListSelectionAction,
  NO_SELECTION,
  withoutGone,
} from '../widgets/list-selection'

/** So many rows at a time. */
export const NOTES_PAGE_SIZE = 30

/** "all", "uncategorized", "trash" or the id of a folder. */
export type FolderFilter = string
export type ColorFilter = 'all' | NoteColorTag
export type NoteSortMode = 'updated' | 'created'

export type NotesSurface = { mode: 'list' } | { mode: 'editor'; sessionId: string; showRaw: boolean }

export type FolderDialogState =
  { phase: 'closed' } | { phase: 'create' } | { phase: 'rename'; folder: FolderEntry }

export type NoteConfirmAction =
  | { kind: 'delete_note' | 'delete_recording' | 'permanent_delete'; entry: NoteEntry }
  | { kind: 'delete_selected'; ids: string[] }
  | { kind: 'empty_trash' }
  | { kind: 'delete_folder'; folder: FolderEntry }

export type CopiedNote = { kind: 'none' } | { kind: 'text' | 'markdown'; sessionId: string }

export interface NotesPageState {
  surface: NotesSurface
  query: string
  folderFilter: FolderFilter
  colorFilter: ColorFilter
  sortMode: NoteSortMode
  selection: ListSelection
  folderDialog: FolderDialogState
  confirm: ConfirmState<NoteConfirmAction>
  transfer: { phase: 'idle' | 'importing' | 'exporting' }
  copied: CopiedNote
  visibleCount: number
}

export type NotesPageAction =
  | { type: 'surface.open'; sessionId: string }
  | { type: 'surface.close' }
  | { type: 'surface.toggleRaw' }
  | { type: 'surface.reconcile'; validIds: ReadonlySet<string> }
  | { type: 'query.set'; query: string }
  | { type: 'folder.set'; folderFilter: FolderFilter }
  | { type: 'color.set'; colorFilter: ColorFilter }
  | { type: 'sort.toggle' }
  | ListSelectionAction
  | { type: 'folderDialog.openCreate' }
  | { type: 'folderDialog.openRename'; folder: FolderEntry }
  | { type: 'folderDialog.close' }
  | ConfirmStep<NoteConfirmAction>
  | { type: 'transfer.start'; phase: 'importing' | 'exporting' }
  | { type: 'transfer.finish' }
  | { type: 'copied.set'; copied: CopiedNote }
  | { type: 'page.loadMore'; total: number }

export type NotesPageStore = ReducerStore<NotesPageState, NotesPageAction>

const LIST: NotesSurface = { mode: 'list' }
const CLOSED = { phase: 'closed' } as const

export function initialNotesPageState(): NotesPageState {
  return {
    surface: LIST,
    query: '',
    folderFilter: 'all',
    colorFilter: 'all',
    sortMode: 'updated',
    selection: NO_SELECTION,
    folderDialog: CLOSED,
    confirm: NOTHING_TO_CONFIRM,
    transfer: { phase: 'idle' },
    copied: { kind: 'none' },
    visibleCount: NOTES_PAGE_SIZE,
  }
}

export const notesViewOf = ({ folderFilter }: Pick<NotesPageState, 'folderFilter'>) =>
  folderFilter === 'trash' ? 'trash' : 'notes'

/** The folder that new notes of this screen go to. */
export function folderForNewNotes({ folderFilter }: Pick<NotesPageState, 'folderFilter'>): string | null {
  return ['all', 'uncategorized', 'trash'].includes(folderFilter) ? null : folderFilter
}

/** An action that changes nothing gives back the same state. */
export function notesPageReducer(state: NotesPageState, action: NotesPageAction): NotesPageState {
  const { surface, selection, folderDialog, confirm } = state

  switch (action.type) {
    case 'surface.open': {
      const { sessionId } = action
      if (surface.mode === 'editor' && surface.sessionId === sessionId) return state
      return { ...state, surface: { mode: 'editor', sessionId, showRaw: false } }
    }
    case 'surface.close':
      return surface.mode === 'list' ? state : { ...state, surface: LIST }
    case 'surface.toggleRaw':
      if (surface.mode !== 'editor') return state
      return { ...state, surface: { ...surface, showRaw: !surface.showRaw } }
    case 'surface.reconcile':
      return reconcile(state, action.validIds)

    case 'query.set':
      return action.query === state.query ? state : { ...fromTheTop(state), query: action.query }
    case 'folder.set': {
      const { folderFilter } = action
      if (folderFilter === state.folderFilter) return state
      const kept = folderFilter === 'trash' ? NO_SELECTION : selection
      return { ...fromTheTop(state), folderFilter, surface: LIST, selection: kept }
    }
    case 'color.set': {
      const { colorFilter } = action
      return colorFilter === state.colorFilter ? state : { ...fromTheTop(state), colorFilter }
    }
    case 'sort.toggle':
      return { ...fromTheTop(state), sortMode: state.sortMode === 'updated' ? 'created' : 'updated' }
    case 'page.loadMore': {
      const visibleCount = Math.min(state.visibleCount + NOTES_PAGE_SIZE, action.total)
      return visibleCount === state.visibleCount ? state : { ...state, visibleCount }
    }

    case 'selection.toggleMode':
    case 'selection.toggleOne':
    case 'selection.toggleAll':
    case 'selection.clear': {
      if (notesViewOf(state) === 'trash') return state
      const next = changeSelection(selection, action)
      return next === selection ? state : { ...state, selection: next }
    }

    case 'folderDialog.openCreate':
      return { ...state, folderDialog: { phase: 'create' } }
    case 'folderDialog.openRename':
      return { ...state, folderDialog: { phase: 'rename', folder: action.folder } }
    case 'folderDialog.close':
      return folderDialog.phase === 'closed' ? state : { ...state, folderDialog: CLOSED }

    case 'confirm.open':
    case 'confirm.cancel':
    case 'confirm.submit':
    case 'confirm.finish': {
      const next = changeConfirm(confirm, action)
      return next === confirm ? state : { ...state, confirm: next }
    }

    case 'transfer.start':
      return state.transfer.phase === 'idle' ? { ...state, transfer: { phase: action.phase } } : state
    case 'transfer.finish':
      return state.transfer.phase === 'idle' ? state : { ...state, transfer: { phase: 'idle' } }
    case 'copied.set':
      return { ...state, copied: action.copied }
  }
}

/** Another list begins with its first rows. */
function fromTheTop(state: NotesPageState): NotesPageState {
  return { ...state, visibleCount: NOTES_PAGE_SIZE }
}

/** What is gone is neither open nor selected. */
function reconcile(state: NotesPageState, validIds: ReadonlySet<string>): NotesPageState {
  const isOpenNoteGone = state.surface.mode === 'editor' && !validIds.has(state.surface.sessionId)
  const surface = isOpenNoteGone ? LIST : state.surface
  const selection = withoutGone(state.selection, validIds)
  return surface === state.surface && selection === state.selection ? state : { ...state, surface, selection }
}
