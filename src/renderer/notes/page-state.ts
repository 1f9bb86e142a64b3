// State of the notes screen, which shows the list, an open note or the trash, and actions that change it.
import type { NoteColorTag } from '#shared/notes/colors'
import type { FolderEntry, NoteEntry } from '#shared/notes/records'
import { changed, type ReducerStore } from '../base/useReducerStore'
import {
  changeList,
  type ListAction,
  type ListState,
  NO_SELECTION,
  NOTHING_TO_CONFIRM,
  withoutGone,
} from '../widgets/list-state'

/** Number of rows that are rendered at first, and added each time the user scrolls to the end. */
export const NOTES_PAGE_SIZE = 30

/** The selected folder: its id, "all", "uncategorized" or "trash". */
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

export interface NotesPageState extends ListState<NoteConfirmAction> {
  surface: NotesSurface
  folderFilter: FolderFilter
  colorFilter: ColorFilter
  sortMode: NoteSortMode
  folderDialog: FolderDialogState
  transfer: { phase: 'idle' | 'importing' | 'exporting' }
  copied: CopiedNote
}

export type NotesPageAction =
  | ListAction<NoteConfirmAction>
  | { type: 'surface.open'; sessionId: string }
  | { type: 'surface.close' }
  | { type: 'surface.toggleRaw' }
  | { type: 'surface.reconcile'; validIds: ReadonlySet<string> }
  | { type: 'folder.set'; folderFilter: FolderFilter }
  | { type: 'color.set'; colorFilter: ColorFilter }
  | { type: 'sort.toggle' }
  | { type: 'folderDialog.openCreate' }
  | { type: 'folderDialog.openRename'; folder: FolderEntry }
  | { type: 'folderDialog.close' }
  | { type: 'transfer.start'; phase: 'importing' | 'exporting' }
  | { type: 'transfer.finish' }
  | { type: 'copied.set'; copied: CopiedNote }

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

/** The folder in which this screen creates notes; `null` for none. */
export function folderForNewNotes({ folderFilter }: Pick<NotesPageState, 'folderFilter'>): string | null {
  return ['all', 'uncategorized', 'trash'].includes(folderFilter) ? null : folderFilter
}

/** Returns the same state when an action changes nothing. */
export function notesPageReducer(state: NotesPageState, action: NotesPageAction): NotesPageState {
  const { surface, selection, transfer } = state
  /** After a change of folder, colour or order, the list starts again with only its first notes. */
  const fromTheTop = { visibleCount: NOTES_PAGE_SIZE }

  switch (action.type) {
    case 'surface.open': {
      const { sessionId } = action
      if (surface.mode === 'editor' && surface.sessionId === sessionId) return state
      return { ...state, surface: { mode: 'editor', sessionId, showRaw: false } }
    }
    case 'surface.close':
      return changed(state, { surface: LIST })
    case 'surface.toggleRaw':
      if (surface.mode !== 'editor') return state
      return { ...state, surface: { ...surface, showRaw: !surface.showRaw } }
    case 'surface.reconcile': {
      // Notes that were deleted, or restored from the trash, can't stay open or selected.
      const isOpenNoteGone = surface.mode === 'editor' && !action.validIds.has(surface.sessionId)
      return changed(state, {
        surface: isOpenNoteGone ? LIST : surface,
        selection: withoutGone(selection, action.validIds),
      })
    }

    case 'folder.set': {
      const { folderFilter } = action
      if (folderFilter === state.folderFilter) return state
      const kept = folderFilter === 'trash' ? NO_SELECTION : selection
      return { ...state, ...fromTheTop, folderFilter, surface: LIST, selection: kept }
    }
    case 'color.set': {
      const { colorFilter } = action
      return colorFilter === state.colorFilter ? state : { ...state, ...fromTheTop, colorFilter }
    }
    case 'sort.toggle':
      return { ...state, ...fromTheTop, sortMode: state.sortMode === 'updated' ? 'created' : 'updated' }

    case 'folderDialog.openCreate':
      return { ...state, folderDialog: { phase: 'create' } }
    case 'folderDialog.openRename':
      return { ...state, folderDialog: { phase: 'rename', folder: action.folder } }
    case 'folderDialog.close':
      return changed(state, { folderDialog: CLOSED })

    case 'transfer.start':
      return transfer.phase === 'idle' ? { ...state, transfer: { phase: action.phase } } : state
    case 'transfer.finish':
      return transfer.phase === 'idle' ? state : { ...state, transfer: { phase: 'idle' } }
    case 'copied.set':
      return { ...state, copied: action.copied }
    default:
      // Ignores selecting: notes in the trash can't be selected.
      if (action.type.startsWith('selection.') && notesViewOf(state) === 'trash') return state
      return changed(state, changeList(state, action, NOTES_PAGE_SIZE))
  }
}
