// State of the dictionary screen: filters, open panels and running imports. The terms are in the settings.
import { changed, type ReducerStore } from '../base/useReducerStore'

/** Number of terms that are rendered at first, and added when the user scrolls to the end. */
export const DICTIONARY_PAGE_SIZE = 40

export type DictionaryFilter = 'all' | 'enabled' | 'disabled'

export interface ImportDrawer {
  text: string
  /** "over" while the user drags a file over the import drawer. */
  drag: 'idle' | 'over'
  fileImport: 'idle' | 'reading'
  /** Increased whenever the text field of the import drawer should get the focus. */
  focusSeq: number
}

export interface ContactsPanel {
  search: string
  clear: 'idle' | 'confirming' | 'clearing'
}

export interface DictionaryViewState {
  filter: DictionaryFilter
  search: string
  /** Number of matching terms that are rendered. While the contacts panel is open, all are. */
  visibleCount: number
  /** State of the import drawer; `null` while it is closed. */
  importDrawer: ImportDrawer | null
  /** The term that is being edited, by its key, with the text in its editor. */
  rowEdit: { key: string; value: string } | null
  systemImport: 'idle' | 'importing'
  contactsImport: 'idle' | 'importing'
  /** State of the panel with the contacts' names; `null` while it is collapsed. */
  contactsPanel: ContactsPanel | null
  /** The row to highlight for a moment. `token` keeps an old highlight's timer from ending a new one. */
  highlight: { key: string | null; token: number }
}

export type DictionaryViewAction =
  | { type: 'filter.select'; filter: DictionaryFilter }
  | { type: 'search.input'; query: string }
  | { type: 'filters.clear' }
  | { type: 'rows.showUntil'; place: number }
  | { type: 'importDrawer.toggle' }
  | { type: 'importDrawer.openWithPaste'; text: string }
  | { type: 'importDrawer.close' }
  | { type: 'importDrawer.input'; text: string }
  | { type: 'importDrawer.drag'; drag: ImportDrawer['drag'] }
  | { type: 'fileImport.begin' }
  | { type: 'fileImport.end' }
  | { type: 'rowEdit.start'; key: string; value: string }
  | { type: 'rowEdit.update'; value: string }
  | { type: 'rowEdit.finish' }
  | { type: 'rowEdit.cancelIf'; key: string }
  | { type: 'systemImport.begin' }
  | { type: 'systemImport.end' }
  | { type: 'contactsImport.begin' }
  | { type: 'contactsImport.end' }
  | { type: 'contacts.expand' }
  | { type: 'contacts.collapse' }
  | { type: 'contacts.search'; query: string }
  | { type: 'contactsClear.request' }
  | { type: 'contactsClear.cancel' }
  | { type: 'contactsClear.end'; cleared: boolean }
  | { type: 'highlight.flash'; key: string }
  | { type: 'highlight.clear'; token: number }

export type DictionaryViewStore = ReducerStore<DictionaryViewState, DictionaryViewAction>

export const INITIAL_DICTIONARY_VIEW: DictionaryViewState = {
  filter: 'all',
  search: '',
  visibleCount: DICTIONARY_PAGE_SIZE,
  importDrawer: null,
  rowEdit: null,
  systemImport: 'idle',
  contactsImport: 'idle',
  contactsPanel: null,
  highlight: { key: null, token: 0 },
}

/** After a change of the search or filter, only the first matching terms are rendered. */
const fromTheTop = { visibleCount: DICTIONARY_PAGE_SIZE }

/** Applies an action to the screen's state. Returns the same object when the action changes nothing. */
export function dictionaryViewReducer(
  state: DictionaryViewState,
  action: DictionaryViewAction,
): DictionaryViewState {
  const { importDrawer, rowEdit, contactsPanel, highlight } = state
  const change = (next: Partial<DictionaryViewState>) => changed(state, next)
  const changeDrawer = (next: Partial<ImportDrawer>) =>
    importDrawer ? change({ importDrawer: changed(importDrawer, next) }) : state
  const changePanel = (next: Partial<ContactsPanel>) =>
    contactsPanel ? change({ contactsPanel: changed(contactsPanel, next) }) : state

  switch (action.type) {
    case 'filter.select':
      return change({ ...fromTheTop, filter: action.filter, rowEdit: null })
    case 'search.input':
      return change({ ...fromTheTop, search: action.query })
    case 'filters.clear':
      return change({ ...fromTheTop, search: '', filter: 'all' })
    case 'rows.showUntil':
      return action.place < state.visibleCount
        ? state
        : change({ visibleCount: action.place + DICTIONARY_PAGE_SIZE })

    case 'importDrawer.toggle':
      return change({ importDrawer: importDrawer ? null : drawerWith('') })
    case 'importDrawer.openWithPaste': {
      if (!importDrawer) return change({ importDrawer: drawerWith(action.text) })
      const written = importDrawer.text.trimEnd()
      const text = written ? `${written}\n${action.text}` : action.text
      return changeDrawer({ text, focusSeq: importDrawer.focusSeq + 1 })
    }
    case 'importDrawer.close':
      return change({ importDrawer: null })
    case 'importDrawer.input':
      return changeDrawer({ text: action.text })
    case 'importDrawer.drag':
      return changeDrawer({ drag: action.drag })
    case 'fileImport.begin':
      return changeDrawer({ fileImport: 'reading' })
    case 'fileImport.end':
      return changeDrawer({ fileImport: 'idle' })

    case 'rowEdit.start':
      return change({ rowEdit: { key: action.key, value: action.value } })
    case 'rowEdit.update':
      return rowEdit ? change({ rowEdit: changed(rowEdit, { value: action.value }) }) : state
    case 'rowEdit.finish':
      return change({ rowEdit: null })
    case 'rowEdit.cancelIf':
      return rowEdit?.key === action.key ? change({ rowEdit: null }) : state

    case 'systemImport.begin':
      return change({ systemImport: 'importing' })
    case 'systemImport.end':
      return change({ systemImport: 'idle' })
    case 'contactsImport.begin':
      return change({ contactsImport: 'importing' })
    case 'contactsImport.end':
      return change({ contactsImport: 'idle' })

    case 'contacts.expand':
      return change({ contactsPanel: { search: '', clear: 'idle' } })
    case 'contacts.collapse':
      return change({ contactsPanel: null })
    case 'contacts.search':
      return changePanel({ search: action.query })
    case 'contactsClear.request':
      return changePanel({ clear: contactsPanel?.clear === 'idle' ? 'confirming' : 'clearing' })
    case 'contactsClear.cancel':
      return contactsPanel?.clear === 'confirming' ? changePanel({ clear: 'idle' }) : state
    case 'contactsClear.end':
      if (contactsPanel?.clear !== 'clearing') return state
      return action.cleared ? change({ contactsPanel: null }) : changePanel({ clear: 'confirming' })

    case 'highlight.flash':
      return change({ highlight: { key: action.key, token: highlight.token + 1 } })
    case 'highlight.clear':
      return action.token === highlight.token
        ? change({ highlight: changed(highlight, { key: null }) })
        : state
  }
}

function drawerWith(text: string): ImportDrawer {
  return { text, drag: 'idle', fileImport: 'idle', focusSeq: 1 }
}
