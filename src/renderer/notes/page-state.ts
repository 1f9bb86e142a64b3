// What the notes screen shows, and what runs on it. List, open note and trash are faces of one screen.
import type { NoteColorTag } from '#shared/notes/colors'
import type { FolderEntry, NoteEntry } from '#shared/notes/records'
import type { ReducerStore } from '../base/useReducerStore'

/** So many rows at a time. */
export const NOTES_PAGE_SIZE = 30

/** "all", "uncategorized", "trash" or the id of a folder. */
export type FolderFilter = string
export type ColorFilter = 'all' | NoteColorTag
export type NoteSortMode = 'updated' | 'created'

export type NotesSurface = { mode: 'list' } | { mode: 'editor'; sessionId: string; showRaw: boolean }
export type NoteSelection = { phase: 'off' } | { phase: 'on'; ids: ReadonlySet<string> }

export type FolderDialogState =
  { phase: 'closed' } | { phase: 'create' } | { phase: 'rename'; folder: FolderEntry }

export type NoteConfirmAction =
  | { kind: 'delete_note' | 'delete_recording' | 'permanent_delete'; entry: NoteEntry }
  | { kind: 'delete_selected'; ids: string[] }
  | { kind: 'empty_trash' }
  | { kind: 'delete_folder'; folder: FolderEntry }

export type NoteConfirmState =
  { phase: 'closed' } | { phase: 'open' | 'submitting'; action: NoteConfirmAction }

export type CopiedNote = { kind: 'none' } | { kind: 'text' | 'markdown'; sessionId: string }

export interface NotesPageState {
  surface: NotesSurface
  query: string
  folderFilter: FolderFilter
  colorFilter: ColorFilter
  sortMode: NoteSortMode
  selection: NoteSelection
  folderDialog: FolderDialogState
  confirm: NoteConfirmState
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
  | { type: 'selection.toggleMode' }
  | { type: 'selection.toggleOne'; sessionId: string }
  | { type: 'selection.toggleAll'; visibleIds: string[] }
  | { type: 'selection.clear' }
  | { type: 'folderDialog.openCreate' }
  | { type: 'folderDialog.openRename'; folder: FolderEntry }
  | { type: 'folderDialog.close' }
  | { type: 'confirm.open'; action: NoteConfirmAction }
  | { type: 'confirm.cancel' }
  | { type: 'confirm.submit' }
  | { type: 'confirm.finish' }
  | { type: 'transfer.start'; phase: 'importing' | 'exporting' }
  | { type: 'transfer.finish' }
  | { type: 'copied.set'; copied: CopiedNote }
  | { type: 'page.loadMore'; total: number }

export type NotesPageStore = ReducerStore<NotesPageState, NotesPageAction>

const LIST: NotesSurface = { mode: 'list' }
const OFF: NoteSelection = { phase: 'off' }
const CLOSED = { phase: 'closed' } as const

export function initialNotesPageState(): NotesPageState {
  return {
    surface: LIST,
    query: '',
    folderFilter: 'all',
    colorFilter: 'all',
    sortMode: 'updated',
    selection: OFF,
    folderDialog: CLOSED,
    confirm: CLOSED,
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
  const select = (ids: Iterable<string>): NotesPageState => ({
    ...state,
    selection: { phase: 'on', ids: new Set(ids) },
  })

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
      const kept = folderFilter === 'trash' ? OFF : selection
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
      if (notesViewOf(state) === 'trash') return state
      return selection.phase === 'on' ? { ...state, selection: OFF } : select([])
    case 'selection.toggleOne': {
      if (selection.phase === 'off') return state
      const { sessionId } = action
      return select(
        selection.ids.has(sessionId)
          ? [...selection.ids].filter(id => id !== sessionId)
          : [...selection.ids, sessionId],
      )
    }
    case 'selection.toggleAll': {
      if (selection.phase === 'off') return state
      const { visibleIds } = action
      const areAllSelected = visibleIds.length > 0 && visibleIds.every(id => selection.ids.has(id))
      return select(areAllSelected ? [] : visibleIds)
    }
    case 'selection.clear':
      return selection.phase === 'on' && selection.ids.size > 0 ? select([]) : state

    case 'folderDialog.openCreate':
      return { ...state, folderDialog: { phase: 'create' } }
    case 'folderDialog.openRename':
      return { ...state, folderDialog: { phase: 'rename', folder: action.folder } }
    case 'folderDialog.close':
      return folderDialog.phase === 'closed' ? state : { ...state, folderDialog: CLOSED }

    case 'confirm.open':
      if (confirm.phase === 'submitting') return state
      return { ...state, confirm: { phase: 'open', action: action.action } }
    case 'confirm.cancel':
      return confirm.phase === 'open' ? { ...state, confirm: CLOSED } : state
    case 'confirm.submit':
      if (confirm.phase !== 'open') return state
      return { ...state, confirm: { phase: 'submitting', action: confirm.action } }
    case 'confirm.finish':
      return confirm.phase === 'closed' ? state : { ...state, confirm: CLOSED }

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
  const { surface, selection } = state
  const isOpenNoteGone = surface.mode === 'editor' && !validIds.has(surface.sessionId)
  const ids = selection.phase === 'on' ? [...selection.ids] : []
  const valid = ids.filter(id => validIds.has(id))
  if (!isOpenNoteGone && valid.length === ids.length) return state
  return {
    ...state,
    surface: isOpenNoteGone ? LIST : surface,
    selection: selection.phase === 'on' ? { phase: 'on', ids: new Set(valid) } : selection,
  }
}
