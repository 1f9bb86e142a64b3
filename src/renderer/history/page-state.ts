// What the history screen shows, and what runs on it.
import type { HistoryEntry } from '#shared/history/records'
import type { ReducerStore } from '../base/useReducerStore'

/** So many entries at a time. */
export const HISTORY_PAGE_SIZE = 20

export const DATE_RANGES = ['all', 'today', '7d', '30d'] as const
export type DateRange = (typeof DATE_RANGES)[number]

/** The one entry whose card is open. */
export type ExpandedEntry = { sessionId: string; showRaw: boolean } | null
export type HistorySelection = { phase: 'off' } | { phase: 'on'; ids: ReadonlySet<string> }

export type HistoryConfirmAction =
  | { kind: 'delete_entry' | 'delete_recording' | 'convert_to_note'; entry: HistoryEntry }
  | { kind: 'delete_selected'; ids: string[] }

export type HistoryConfirmState =
  { phase: 'closed' } | { phase: 'open' | 'submitting'; action: HistoryConfirmAction }

export interface HistoryPageState {
  query: string
  dateRange: DateRange
  /** "desc" begins with the newest. */
  sortOrder: 'desc' | 'asc'
  expanded: ExpandedEntry
  selection: HistorySelection
  exporting: 'idle' | 'running'
  confirm: HistoryConfirmState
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
  | { type: 'selection.toggleMode' }
  | { type: 'selection.toggleOne'; sessionId: string }
  | { type: 'selection.toggleAll'; visibleIds: string[] }
  | { type: 'selection.clear' }
  | { type: 'export.start' }
  | { type: 'export.finish' }
  | { type: 'confirm.open'; action: HistoryConfirmAction }
  | { type: 'confirm.cancel' }
  | { type: 'confirm.submit' }
  | { type: 'confirm.finish' }
  | { type: 'copied.set'; sessionId: string | null }
  | { type: 'page.loadMore'; total: number }

export type HistoryPageStore = ReducerStore<HistoryPageState, HistoryPageAction>

const OFF: HistorySelection = { phase: 'off' }
const CLOSED = { phase: 'closed' } as const

const cardOf = (sessionId: string | null | undefined): ExpandedEntry =>
  sessionId ? { sessionId, showRaw: false } : null

export function initialHistoryPageState([first]: HistoryEntry[]): HistoryPageState {
  return {
    query: '',
    dateRange: 'all',
    sortOrder: 'desc',
    expanded: cardOf(first?.sessionId),
    selection: OFF,
    exporting: 'idle',
    confirm: CLOSED,
    copiedId: null,
    visibleCount: HISTORY_PAGE_SIZE,
  }
}

/** An action that changes nothing gives back the same state. */
export function historyPageReducer(state: HistoryPageState, action: HistoryPageAction): HistoryPageState {
  const { expanded, selection, confirm } = state
  const select = (ids: Iterable<string>): HistoryPageState => ({
    ...state,
    selection: { phase: 'on', ids: new Set(ids) },
  })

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
      return selection.phase === 'on' ? { ...state, selection: OFF } : select([])
    case 'selection.toggleOne': {
      if (selection.phase === 'off') return state
      const ids = new Set(selection.ids)
      if (!ids.delete(action.sessionId)) ids.add(action.sessionId)
      return select(ids)
    }
    case 'selection.toggleAll': {
      if (selection.phase === 'off') return state
      const { visibleIds } = action
      const areAllSelected = visibleIds.length > 0 && visibleIds.every(id => selection.ids.has(id))
      return select(areAllSelected ? [] : visibleIds)
    }
    case 'selection.clear':
      return selection.phase === 'on' && selection.ids.size > 0 ? select([]) : state

    case 'export.start':
      return state.exporting === 'idle' ? { ...state, exporting: 'running' } : state
    case 'export.finish':
      return state.exporting === 'running' ? { ...state, exporting: 'idle' } : state

    case 'confirm.open':
      if (confirm.phase === 'submitting') return state
      return { ...state, confirm: { phase: 'open', action: action.action } }
    case 'confirm.cancel':
      return confirm.phase === 'open' ? { ...state, confirm: CLOSED } : state
    case 'confirm.submit':
      return confirm.phase === 'open' ? { ...state, confirm: { ...confirm, phase: 'submitting' } } : state
    case 'confirm.finish':
      return confirm.phase === 'closed' ? state : { ...state, confirm: CLOSED }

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
  const { expanded, selection } = state
  const isOpenOneGone = expanded !== null && !validIds.has(expanded.sessionId)
  const ids = selection.phase === 'on' ? [...selection.ids] : []
  const valid = ids.filter(id => validIds.has(id))
  if (!isOpenOneGone && valid.length === ids.length) return state
  return {
    ...state,
    expanded: isOpenOneGone ? cardOf(firstId) : expanded,
    selection: selection.phase === 'on' ? { phase: 'on', ids: new Set(valid) } : selection,
  }
}
