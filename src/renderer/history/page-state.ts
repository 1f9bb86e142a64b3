// State of the history screen, and the actions that change it.
import type { HistoryEntry } from '#shared/history/records'
import { changed, type ReducerStore } from '../base/useReducerStore'
import {
  changeList,
  type ListAction,
  type ListState,
  NO_SELECTION,
  NOTHING_TO_CONFIRM,
  withoutGone,
} from '../widgets/list-state'

/** Number of entries that are rendered at first, and added each time the user scrolls to the end. */
export const HISTORY_PAGE_SIZE = 20

export const DATE_RANGES = ['all', 'today', '7d', '30d'] as const
export type DateRange = (typeof DATE_RANGES)[number]

/** The entry whose card is open; `null` when all are closed. */
export type ExpandedEntry = { sessionId: string; showRaw: boolean } | null

export type HistoryConfirmAction =
  | { kind: 'delete_entry' | 'delete_recording' | 'convert_to_note'; entry: HistoryEntry }
  | { kind: 'delete_selected'; ids: string[] }

export interface HistoryPageState extends ListState<HistoryConfirmAction> {
  dateRange: DateRange
  /** "desc" begins with the newest. */
  sortOrder: 'desc' | 'asc'
  expanded: ExpandedEntry
  exporting: 'idle' | 'running'
  copiedId: string | null
}

export type HistoryPageAction =
  | ListAction<HistoryConfirmAction>
  | { type: 'dateRange.set'; dateRange: DateRange }
  | { type: 'sortOrder.toggle' }
  | { type: 'row.toggleExpand'; sessionId: string }
  | { type: 'row.reconcile'; validIds: ReadonlySet<string>; firstId: string | null }
  | { type: 'raw.toggle' }
  | { type: 'export.start' }
  | { type: 'export.finish' }
  | { type: 'copied.set'; sessionId: string | null }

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

/** Returns the same state when an action changes nothing. */
export function historyPageReducer(state: HistoryPageState, action: HistoryPageAction): HistoryPageState {
  const { expanded, dateRange, sortOrder } = state
  /** After a change of the date range or the order, the list starts again with only its first entries. */
  const fromTheTop = { visibleCount: HISTORY_PAGE_SIZE }

  switch (action.type) {
    case 'dateRange.set':
      return action.dateRange === dateRange ? state : { ...state, ...fromTheTop, dateRange: action.dateRange }
    case 'sortOrder.toggle':
      return { ...state, ...fromTheTop, sortOrder: sortOrder === 'desc' ? 'asc' : 'desc' }

    case 'row.toggleExpand': {
      const { sessionId } = action
      const isOpen = expanded?.sessionId === sessionId
      return { ...state, expanded: cardOf(isOpen ? null : sessionId) }
    }
    case 'row.reconcile': {
      // Entries that were deleted can't stay open or selected.
      const isOpenOneGone = expanded && !action.validIds.has(expanded.sessionId)
      return changed(state, {
        expanded: isOpenOneGone ? cardOf(action.firstId) : expanded,
        selection: withoutGone(state.selection, action.validIds),
      })
    }
    case 'raw.toggle':
      return expanded ? { ...state, expanded: { ...expanded, showRaw: !expanded.showRaw } } : state

    case 'export.start':
      return changed(state, { exporting: 'running' })
    case 'export.finish':
      return changed(state, { exporting: 'idle' })
    case 'copied.set':
      return changed(state, { copiedId: action.sessionId })
    default:
      return changed(state, changeList(state, action, HISTORY_PAGE_SIZE))
  }
}
