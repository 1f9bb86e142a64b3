// State of the phrases screen: the phrases, what the user has selected or opened, and the running requests.
import {
  EMPTY_PHRASES_SNAPSHOT,
  type Phrase,
  type PhraseGroup,
  type PhrasesSnapshot,
} from '#shared/phrases/records'
import type { ReducerStore } from '../base/useReducerStore'
import { isSameFilter, type PhraseFilter } from './phrase-filter'

/** Number of phrases that are rendered at first, and added when the user scrolls to the end. */
const PHRASES_PAGE_SIZE = 20

export type EditorMode = 'single' | 'batch'

export type PhrasesDialog =
  | { phase: 'editor'; mode: EditorMode; editing: Phrase | null }
  | { phase: 'confirm_delete_group'; group: PhraseGroup }
  | { phase: 'confirm_delete_phrases'; ids: string[] }

/** State of the bar that names a group. `group` is `null` for a new group. */
export interface GroupComposer {
  group: PhraseGroup | null
  name: string
}

/**
 * Requests to the main process. Only one of each kind runs at a time. "groupName" saves the name in the group
 * bar, and "dialog" saves or confirms the open dialog.
 */
export type Operation = 'sync' | 'systemImport' | 'batchMove' | 'groupName' | 'dialog'

export interface PhrasesPageState {
  /** All phrases and groups; `EMPTY_PHRASES_SNAPSHOT` itself until the first snapshot arrives. */
  snapshot: PhrasesSnapshot
  filter: PhraseFilter
  search: string
  /** Ids of the selected phrases. `null` outside selection mode, when a click opens a phrase. */
  selection: ReadonlySet<string> | null
  groupComposer: GroupComposer | null
  dialog: PhrasesDialog | null
  copiedId: string | null
  /** The running operations, each with a symbol that identifies its request. */
  running: Partial<Record<Operation, symbol>>
  handledCreateSeq: number
  /** Number of matching phrases that are rendered. */
  drawnCount: number
}

export type PhrasesPageAction =
  | { type: 'snapshot_received'; snapshot: PhrasesSnapshot }
  | { type: 'select_filter'; filter: PhraseFilter }
  | { type: 'search_input'; search: string }
  | { type: 'draw_more'; total: number }
  | { type: 'consume_create_seq'; seq: number }
  | { type: 'open_dialog'; dialog: PhrasesDialog }
  | { type: 'close_dialog' }
  | { type: 'toggle_select_mode' }
  | { type: 'toggle_select_id'; id: string }
  | { type: 'toggle_select_all'; visibleIds: string[] }
  | { type: 'open_group_composer'; group: PhraseGroup | null }
  | { type: 'group_composer_input'; name: string }
  | { type: 'cancel_group_composer' }
  | { type: 'set_copied'; id: string | null }
  | { type: 'begin'; operation: Operation; request: symbol }
  | { type: 'end'; operation: Operation; request: symbol; isDone: boolean }
  | { type: 'detach' }

export type PhrasesPageStore = ReducerStore<PhrasesPageState, PhrasesPageAction>

const ALL: PhraseFilter = { kind: 'all' }

export function initialPhrasesPageState(): PhrasesPageState {
  return {
    snapshot: EMPTY_PHRASES_SNAPSHOT,
    filter: ALL,
    search: '',
    selection: null,
    groupComposer: null,
    dialog: null,
    copiedId: null,
    running: {},
    handledCreateSeq: 0,
    drawnCount: PHRASES_PAGE_SIZE,
  }
}

/** Applies an action to the screen's state. Returns the same object when it refuses the action. */
export function phrasesPageReducer(state: PhrasesPageState, action: PhrasesPageAction): PhrasesPageState {
  const { selection, groupComposer, running } = state
  switch (action.type) {
    case 'snapshot_received':
      return receive(state, action.snapshot)

    case 'select_filter':
      if (isSameFilter(action.filter, state.filter)) return state
      return { ...fromTheTop(state), filter: action.filter, selection: selection && new Set() }
    case 'search_input':
      return action.search === state.search ? state : { ...fromTheTop(state), search: action.search }
    case 'draw_more': {
      const drawnCount = Math.min(state.drawnCount + PHRASES_PAGE_SIZE, action.total)
      return drawnCount === state.drawnCount ? state : { ...state, drawnCount }
    }

    case 'consume_create_seq': {
      if (action.seq === 0 || action.seq === state.handledCreateSeq) return state
      const dialog = { phase: 'editor', mode: 'single', editing: null } as const
      return { ...state, dialog, handledCreateSeq: action.seq }
    }
    case 'open_dialog':
      return running.dialog ? state : { ...state, dialog: action.dialog }
    case 'close_dialog':
      return state.dialog && !running.dialog ? { ...state, dialog: null } : state

    case 'toggle_select_mode':
      return { ...state, selection: selection ? null : new Set() }
    case 'toggle_select_id': {
      if (!selection) return state
      const ids = new Set(selection)
      if (!ids.delete(action.id)) ids.add(action.id)
      return { ...state, selection: ids }
    }
    case 'toggle_select_all': {
      if (!selection) return state
      const { visibleIds } = action
      const areAllSelected = visibleIds.every(id => selection.has(id))
      return { ...state, selection: new Set(areAllSelected ? [] : visibleIds) }
    }

    case 'open_group_composer': {
      const { group } = action
      return setGroupComposer(state, { group, name: group?.name ?? '' })
    }
    case 'group_composer_input': {
      const { name } = action
      if (!groupComposer || running.groupName || name === groupComposer.name) return state
      return { ...state, groupComposer: { ...groupComposer, name } }
    }
    case 'cancel_group_composer':
      return groupComposer ? setGroupComposer(state, null) : state

    case 'set_copied':
      return action.id === state.copiedId ? state : { ...state, copiedId: action.id }

    case 'begin': {
      const { operation, request } = action
      if (running[operation] || !isReadyFor(state, operation)) return state
      return { ...state, running: { ...running, [operation]: request } }
    }
    case 'end': {
      const { operation, request, isDone } = action
      if (running[operation] !== request) return state
      const ended = { ...state, running: { ...running, [operation]: undefined } }
      return isDone ? { ...ended, ...changesAfter(operation, ended) } : ended
    }
    case 'detach': {
      // The screen is hidden. Answers to its requests are ignored, except that to a dialog's request: it
      // still closes the dialog.
      const next = running.groupName ? setGroupComposer(state, null) : state
      return { ...next, running: { dialog: running.dialog }, copiedId: null }
    }
  }
}

/** After a change of the search or filter, only the first matching phrases are rendered. */
function fromTheTop(state: PhrasesPageState): PhrasesPageState {
  return { ...state, drawnCount: PHRASES_PAGE_SIZE }
}

/** Opens the group bar, or closes it with `null`. The answer for a name that is being saved is ignored. */
function setGroupComposer(state: PhrasesPageState, groupComposer: GroupComposer | null): PhrasesPageState {
  return { ...state, groupComposer, running: { ...state.running, groupName: undefined } }
}

function isReadyFor({ selection, groupComposer, dialog }: PhrasesPageState, operation: Operation): boolean {
  if (operation === 'batchMove') return Boolean(selection?.size)
  if (operation === 'groupName') return Boolean(groupComposer?.name.trim())
  return operation !== 'dialog' || dialog !== null
}

/** Returns what changes on the screen when a request has succeeded, such as a dialog that closes. */
function changesAfter(
  operation: Operation,
  { dialog, selection }: PhrasesPageState,
): Partial<PhrasesPageState> {
  if (operation === 'batchMove') return { selection: null }
  if (operation === 'groupName') return { groupComposer: null }
  if (operation !== 'dialog') return {}
  return { dialog: null, selection: dialog?.phase === 'confirm_delete_phrases' ? null : selection }
}

/**
 * Takes over a snapshot. Deleted phrases are deselected. The filter, the group bar and the question about
 * deleting a group disappear with that group.
 */
function receive(state: PhrasesPageState, snapshot: PhrasesSnapshot): PhrasesPageState {
  if (snapshot === state.snapshot) return state
  const { filter, selection, groupComposer, dialog } = state
  const groupIds = new Set(snapshot.groups.map(({ id }) => id))
  const phraseIds = new Set(snapshot.phrases.map(({ id }) => id))

  const next = { ...state, snapshot }
  if (filter.kind === 'group' && !groupIds.has(filter.groupId)) next.filter = ALL
  if (selection) next.selection = new Set([...selection].filter(id => phraseIds.has(id)))
  if (dialog?.phase === 'confirm_delete_group' && !groupIds.has(dialog.group.id)) next.dialog = null
  const isNamedOneGone = groupComposer?.group && !groupIds.has(groupComposer.group.id)
  return isNamedOneGone ? setGroupComposer(next, null) : next
}
