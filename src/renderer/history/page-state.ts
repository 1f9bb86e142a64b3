// What the history screen shows, and what runs on it.
import type { HistoryEntry } from '#shared/history/records'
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

/** So many entries at a time. */
export const HISTORY_PAGE_SIZE = 20

export const DATE_RANGES = ['all', 'today', '7d', '30d'] as const
export type DateRange = (typeof DATE_RANGES)[number]

/** The one entry whose card is open. */
export type ExpandedEntry = { sessionId: string; showRaw: boolean } | null

export type HistoryConfirmAction =
  | { kind: 'delete_entry' | 'delete_recording' | 'convert_to_note'; entry: HistoryEntry }
  | { kind: 'delete_selected'; ids: string[] }

export interface HistoryPageState {
  query: string
  dateRange: DateRange
  /** "desc" begins with the newest. */
  sortOrder: 'desc' | 'asc'
  expanded: ExpandedEntry
  selection: ListSelection
  exporting: 'idle' | 'running'
  confirm: ConfirmState<HistoryConfirmAction>
  copiedId: string | null
  /** How many of the entries that were found are drawn. */
  visibleCount: number
}

export type HistoryPageAction =
  | { type: 'query.set'; query: string }
  | { type: 'dateRange.set'; dateRange: DateRange }
  | { type: 'sortOrder.toggle' }
  | { type: 'row.toggleExpand'; sessionId: string }
  | { type: 'row.reconcile'; validIds: ReadonlySet<string>; firstId: string | null }
  | { type: 'raw.toggle' }
  | ListSelectionAction
  | { type: 'export.start' }
  | { type: 'export.finish' }
  | ConfirmStep<HistoryConfirmAction>
  | { type: 'copied.set'; sessionId: string | null }
  | { type: 'page.loadMore'; total: number }

export type HistoryPageStore = ReducerStore<HistoryPageState, HistoryPageAction>

const cardOf = (sessionId: string | null | undefined): ExpandedEntry =>
  sessionId ? { sessionId, showRaw: false } : null

export function initialHistoryPageState([first]: HistoryEntry[]): HistoryPageState {
  return {
    query: '',
    dateRange: 'all',
    sortOrder: 'desc',
    expanded: cardOf(first?.sessionId),
    selection: NO_SELECTION,
    exporting: 'idle',
    confirm: NOTHING_TO_CONFIRM,
    copiedId: null,
    visibleCount: HISTORY_PAGE_SIZE,
  }
}

/** An action that changes nothing gives back the same state. */
export function historyPageReducer(state: HistoryPageState, action: HistoryPageAction): HistoryPageState {
  const { expanded, selection, confirm } = state

  switch (action.type) {
    case 'query.set':
      return action.query === state.query ? state : { ...fromTheTop(state), query: action.query }
    case 'dateRange.set': {
      const { dateRange } = action
      return dateRange === state.dateRange ? state : { ...fromTheTop(state), dateRange }
    }
    case 'sortOrder.toggle':
      return { ...fromTheTop(state), sortOrder: state.sortOrder === 'desc' ? 'asc' : 'desc' }
    case 'page.loadMore': {
      const visibleCount = Math.min(state.visibleCount + HISTORY_PAGE_SIZE, action.total)
      return visibleCount === state.visibleCount ? state : { ...state, visibleCount }
    }

    case 'row.toggleExpand': {
      const { sessionId } = action
      const isOpen = expanded?.sessionId === sessionId
      return { ...state, expanded: cardOf(isOpen ? null : sessionId) }
    }
    case 'row.reconcile':
      return reconcile(state, action.validIds, action.firstId)
    case 'raw.toggle':
      return expanded ? { ...state, expanded: { ...expanded, showRaw: !expanded.showRaw } } : state

    case 'selection.toggleMode':
    case 'selection.toggleOne':
    case 'selection.toggleAll':
    case 'selection.clear': {
      const next = changeSelection(selection, action)
      return next === selection ? state : { ...state, selection: next }
    }

    case 'export.start':
      return state.exporting === 'idle' ? { ...state, exporting: 'running' } : state
    case 'export.finish':
      return state.exporting === 'running' ? { ...state, exporting: 'idle' } : state

    case 'confirm.open':
    case 'confirm.cancel':
    case 'confirm.submit':
    case 'confirm.finish': {
      const next = changeConfirm(confirm, action)
      return next === confirm ? state : { ...state, confirm: next }
    }

    case 'copied.set':
      return action.sessionId === state.copiedId ? state : { ...state, copiedId: action.sessionId }
  }
}

/** Another list begins with its first entries. */
function fromTheTop(state: HistoryPageState): HistoryPageState {
  return { ...state, visibleCount: HISTORY_PAGE_SIZE }
}

/** What is gone is neither open nor selected. */
function reconcile(
  state: HistoryPageState,
  validIds: ReadonlySet<string>,
  firstId: string | null,
): HistoryPageState {
  const isOpenOneGone = state.expanded !== null && !validIds.has(state.expanded.sessionId)
  const expanded = isOpenOneGone ? cardOf(firstId) : state.expanded
  const selection = withoutGone(state.selection, validIds)
  return expanded === state.expanded && selection === state.selection
    ? state
    : { ...state, expanded, selection }
}
