import { Tabs } from 'radix-ui'
import { useDeferredValue, useEffect, useMemo } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { useToast } from '../widgets/toasts'
import { ContactsNamesPanel } from './ContactsNamesPanel'
import { DictionaryComposer } from './DictionaryComposer'
import { DictionaryHeader } from './DictionaryHeader'
import { DictionaryImportDrawer } from './DictionaryImportDrawer'
import { DictionaryList } from './DictionaryList'
import { type DictionaryActions, dictionaryActions } from './dictionary-actions'
import { dictionaryFilterTabs, dictionaryListView, importedContacts } from './dictionary-list'
import {
  type DictionaryFilter,
  type DictionaryViewState,
  type DictionaryViewStore,
  dictionaryViewReducer,
  INITIAL_DICTIONARY_VIEW,
} from './dictionary-view-state'
import '../widgets/list-screen.css'

const HIGHLIGHT_MS = 1400

/** The dictionary screen: terms that dictations must spell right, and names from the user's contacts. */
export function DictionaryView() {
  // Demo mode has a dictionary of its own: the screen starts anew whenever that mode begins or ends.
  const workspace = useSnapshot(({ demoMode }) => demoMode.revision)
  return <DictionaryScreen key={workspace} />
}

function DictionaryScreen() {
  const { t } = useI18n()
  const entries = useSettings(({ dictionary }) => dictionary)
  const systemContacts = useSettings(settings => settings.systemContacts)
  const [state, store] = useReducerStore(() => INITIAL_DICTIONARY_VIEW, dictionaryViewReducer)
  const { importDrawer, contactsPanel, contactsImport, highlight } = state
  const actions = useDictionaryActions(store)
  useEndOfHighlight(highlight, store)

  const filters = useMemo(() => dictionaryFilterTabs(entries, state.filter), [entries, state.filter])
  // The list follows the typed search with a delay, so that rendering its rows doesn't hold up typing.
  const search = useDeferredValue(state.search)
  const list = useMemo(
    () => dictionaryListView(entries, filters.active, search),
    [entries, filters.active, search],
  )
  const contacts = useMemo(() => importedContacts(systemContacts), [systemContacts])
  const selectFilter = (filter: string) =>
    void store.send({ type: 'filter.select', filter: filter as DictionaryFilter })

  return (
    <Tabs.Root asChild value={filters.active} onValueChange={selectFilter}>
      <section className="dictionary list-screen" aria-label={t('词典')}>
        <DictionaryHeader {...{ state, store, actions, filters }} />
        <DictionaryComposer
          onAdd={actions.add}
          onPasteLines={text => store.send({ type: 'importDrawer.openWithPaste', text })}
        />
        {importDrawer && <DictionaryImportDrawer {...{ entries, store, actions }} drawer={importDrawer} />}
        <DictionaryList {...{ state, store, actions, filters, list }}>
          {contacts && (
            <ContactsNamesPanel
              {...{ contacts, store, actions }}
              panel={contactsPanel}
              isImporting={contactsImport === 'importing'}
            />
          )}
        </DictionaryList>
      </section>
    </Tabs.Root>
  )
}

/** Ends a row's highlight after HIGHLIGHT_MS, counted anew when the user returns from another screen. */
function useEndOfHighlight({ key, token }: DictionaryViewState['highlight'], store: DictionaryViewStore) {
  useEffect(() => {
    if (key === null) return
    const timer = setTimeout(() => store.send({ type: 'highlight.clear', token }), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [key, token, store])
}

/** Returns the actions of the dictionary screen. They show their errors as toasts. */
function useDictionaryActions(store: DictionaryViewStore): DictionaryActions {
  const api = useDesktopApi()
  const draft = useSettingsDraft()
  const toast = useToast()
  const { t } = useI18n()
  return useMemo(() => dictionaryActions({ api, draft, store, toast, t }), [api, draft, store, toast, t])
}
