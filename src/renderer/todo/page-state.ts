// State of the to-do page. For an action that isn't possible now, the reducer returns the same object. The
// page starts work only when its action has changed the state, so nothing runs twice.
import { countCharacters } from '#shared/todo/limits'
import type { HelpDoSnapshot } from '#shared/todo/records'
import type { ReducerStore } from '../base/useReducerStore'

export type TodoTab = 'all' | 'active' | 'done'
export type Disclosure = 'expanded' | 'collapsed'

/** After a failure the page keeps the data that it had, `null` if there was none. */
export type TodoPageData =
  | { phase: 'loading' }
  | { phase: 'loaded'; data: HelpDoSnapshot }
  | { phase: 'failed'; data: HelpDoSnapshot | null }

export type TodoPane = { phase: 'list' } | { phase: 'detail'; id: string }

/** The field for a sentence is "unrestored" until the page knows whether to show an unfinished one again. */
export type TodoComposerState = { phase: 'unrestored' } | { phase: 'editing' | 'submitting'; text: string }

export interface HelpDoPageState {
  page: TodoPageData
  tab: TodoTab
  pane: TodoPane
  composer: TodoComposerState
  refresh: 'idle' | 'refreshing'
  /** The subtasks that the user has expanded or collapsed, by the id of their to-do. */
  disclosures: ReadonlyMap<string, Disclosure>
  /** The to-dos that are being changed in the list or in a conflict, by their ids. */
  mutatingIds: ReadonlyMap<string, 'updating'>
}

export type HelpDoPageAction =
  | { type: 'select_tab'; tab: TodoTab }
  | { type: 'open_detail' | 'begin_mutation' | 'end_mutation'; id: string }
  | { type: 'close_detail'; pane: TodoPane }
  | { type: 'toggle_disclosure'; id: string; defaultState: Disclosure }
  | { type: 'loaded'; data: HelpDoSnapshot }
  | { type: 'input'; text: string }
  | { type: 'list' | 'load_failed' | 'refresh' | 'refreshed' | 'submit' | 'created' | 'retry' | 'detach' }

export type HelpDoPageStore = ReducerStore<HelpDoPageState, HelpDoPageAction>

const LIST = { phase: 'list' } as const

export function createHelpDoPageState(): HelpDoPageState {
  return {
    page: { phase: 'loading' },
    tab: 'all',
    pane: LIST,
    composer: { phase: 'unrestored' },
    refresh: 'idle',
    disclosures: new Map(),
    mutatingIds: new Map(),
  }
}

export function pageDataOf(page: TodoPageData): HelpDoSnapshot | null {
  return page.phase === 'loading' ? null : page.data
}

export function disclosureOf(
  disclosures: HelpDoPageState['disclosures'],
  id: string,
  defaultState: Disclosure,
): Disclosure {
  return disclosures.get(id) ?? defaultState
}

export function helpDoPageReducer(state: HelpDoPageState, action: HelpDoPageAction): HelpDoPageState {
  const { page, pane, composer, disclosures, mutatingIds } = state
  switch (action.type) {
    case 'select_tab':
      if (action.tab === state.tab && pane.phase === 'list') return state
      return { ...state, tab: action.tab, pane: LIST }
    case 'open_detail':
      return { ...state, pane: { phase: 'detail', id: action.id } }
    case 'list':
      return pane.phase === 'list' ? state : { ...state, pane: LIST }
    case 'close_detail':
      // If the details were opened again meanwhile, the old pane must not close the new one.
      return pane.phase === 'detail' && pane === action.pane ? { ...state, pane: LIST } : state
    case 'toggle_disclosure': {
      const isExpanded = disclosureOf(disclosures, action.id, action.defaultState) === 'expanded'
      const choice = isExpanded ? 'collapsed' : 'expanded'
      return { ...state, disclosures: new Map(disclosures).set(action.id, choice) }
    }
    case 'begin_mutation':
      if (mutatingIds.has(action.id)) return state
      return { ...state, mutatingIds: new Map(mutatingIds).set(action.id, 'updating') }
    case 'end_mutation':
      if (!mutatingIds.has(action.id)) return state
      return { ...state, mutatingIds: new Map([...mutatingIds].filter(([id]) => id !== action.id)) }
    case 'loaded':
      return takeIn(state, action.data)
    case 'load_failed':
      return { ...state, page: { phase: 'failed', data: pageDataOf(page) } }
    case 'input':
      if (composer.phase === 'submitting') return state
      return { ...state, composer: { phase: 'editing', text: action.text } }
    case 'refresh':
      return state.refresh === 'idle' ? { ...state, refresh: 'refreshing' } : state
    case 'refreshed':
      return state.refresh === 'refreshing' ? { ...state, refresh: 'idle' } : state
    case 'submit':
      if (composer.phase !== 'editing' || !composer.text.trim()) return state
      return { ...state, composer: { phase: 'submitting', text: composer.text } }
    case 'created':
      if (composer.phase !== 'submitting') return state
      // New to-dos are open: leave the tab that shows only completed ones.
      return {
        ...state,
        composer: { phase: 'editing', text: '' },
        tab: state.tab === 'done' ? 'all' : state.tab,
      }
    case 'retry':
      if (composer.phase !== 'submitting') return state
      return { ...state, composer: { phase: 'editing', text: composer.text } }
    case 'detach':
      return {
        ...state,
        refresh: 'idle',
        mutatingIds: new Map(),
        composer: composer.phase === 'submitting' ? { phase: 'unrestored' } : composer,
      }
  }
}

function takeIn(state: HelpDoPageState, data: HelpDoSnapshot): HelpDoPageState {
  const { page, pane, disclosures } = state
  const ids = new Set(data.todos.map(({ id }) => id))
  const kept = [...disclosures].filter(([id]) => ids.has(id))
  return {
    ...state,
    page: { phase: 'loaded', data },
    disclosures: kept.length === disclosures.size ? disclosures : new Map(kept),
    pane: pane.phase === 'detail' && !ids.has(pane.id) ? LIST : pane,
    composer: composerAfter(state.composer, pageDataOf(page), data),
  }
}

function composerAfter(
  composer: TodoComposerState,
  before: HelpDoSnapshot | null,
  { draft, todos }: HelpDoSnapshot,
): TodoComposerState {
  if (composer.phase === 'unrestored') return { phase: 'editing', text: draft ?? '' }
  // This sentence was restored while the service was still making to-dos from it. Now that they have arrived,
  // clear the field: if the user submitted the sentence again, all of them would be created twice.
  const isWorkedOff = composer.phase === 'editing' && draft === null && before?.draft === composer.text.trim()
  if (!isWorkedOff) return composer
  const known = new Set(before.todos.map(({ id }) => id))
  return todos.every(({ id }) => known.has(id)) ? composer : { phase: 'editing', text: '' }
}

export type TodoComposerStatus = 'shortcut' | 'ready' | 'too_long' | 'submitting'

export function composerStatus(composer: TodoComposerState, maxCharacters: number): TodoComposerStatus {
  if (composer.phase === 'unrestored') return 'shortcut'
  if (composer.phase === 'submitting') return 'submitting'
  const text = composer.text.trim()
  if (!text) return 'shortcut'
  return countCharacters(text) > maxCharacters ? 'too_long' : 'ready'
}

export type TodoSyncBadge =
  | { phase: 'syncing' | 'error' | 'synced' }
  | { phase: 'conflict' | 'pending'; count: number }
  | { phase: 'offline'; pending: number }

/** Returns the state of the synchronisation for its badge: the one that matters most to the user. */
export function helpDoSyncBadge(page: TodoPageData, refresh: HelpDoPageState['refresh']): TodoSyncBadge {
  if (refresh === 'refreshing' || page.phase === 'loading') return { phase: 'syncing' }
  const { data } = page
  if (data && data.conflicts.length > 0) return { phase: 'conflict', count: data.conflicts.length }
  if (data?.status === 'offline') return { phase: 'offline', pending: data.pending }
  if (page.phase === 'failed' || data?.status === 'error') return { phase: 'error' }
  if (data && data.pending > 0) return { phase: 'pending', count: data.pending }
  return { phase: 'synced' }
}
