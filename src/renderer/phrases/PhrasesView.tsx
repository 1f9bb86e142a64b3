/*
 * Connects the parts of the phrases screen to one reducer store. Snapshots and user actions change
 * the store, the filter and search text then reduce its phrases to `found`, and the list, the
 * selection bar and the footer all work from that result. Dialogs are part of the same state, so
 * opening one is an action like any other. An outer component replaces the whole screen when the
 * workspace changes and keeps the one value that must outlive it.
 */
import { type KeyboardEvent, useDeferredValue, useEffect, useMemo, useState } from 'react'
import { EMPTY_PHRASES_SNAPSHOT } from '#shared/phrases/records'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { useCreationRequests } from '../base/view-state'
import { ConfirmDialog } from '../widgets/ConfirmDialog'
import { ContextMenu } from '../widgets/ContextMenu'
import { SearchField } from '../widgets/SearchField'
import { useContextMenu } from '../widgets/useContextMenu'
import { useRowNavigation } from '../widgets/useRowNavigation'
import { useDefaultCodes } from './codes/input-codes'
import { EmptyPhrases } from './EmptyPhrases'
import { PhraseEditorDialog } from './editor/PhraseEditorDialog'
import { GroupBar } from './groups/GroupBar'
import { PhraseFilters } from './groups/PhraseFilters'
import { PhraseList } from './PhraseList'
import { PhraseSelectionBar } from './PhraseSelectionBar'
import { PhrasesFooter } from './PhrasesFooter'
import { PhrasesHeader } from './PhrasesHeader'
import { filterPhrases, groupIdOf } from './phrase-filter'
import { initialPhrasesPageState, phrasesPageReducer } from './phrases-page-state'
import { questionOf } from './questions'
import { syncStatusView } from './sync-status'
import { usePhrasesActions } from './usePhrasesActions'
import { usePhrasesSnapshots } from './usePhrasesSnapshots'
import './phrases.css'
import '../widgets/list-screen.css'

/** The phrases screen: texts that the user needs again and again, each with an input code that finds it. */
export function PhrasesView() {
  // Demo mode has phrases of its own: the screen starts anew whenever that mode begins or ends.
  const workspace = useSnapshot(({ demoMode }) => demoMode.revision)
  // Keeps the last handled request for a new phrase: a new screen must not open the editor for it again.
  const createSeq = useCreationRequests()
  // Held outside the keyed screen, whose own state is lost with each change of `workspace`.
  const [handledCreateSeq, setHandledCreateSeq] = useState(0)
  return <PhrasesScreen key={workspace} {...{ createSeq, handledCreateSeq, setHandledCreateSeq }} />
}

interface PhrasesScreenProps {
  createSeq: number
  handledCreateSeq: number
  setHandledCreateSeq: (seq: number) => void
}

function PhrasesScreen({ createSeq, handledCreateSeq, setHandledCreateSeq }: PhrasesScreenProps) {
  const { t } = useI18n()
  // Starts from the number already handled. If request 3 opened the editor and demo mode then
  // begins, the new screen starts with 3, and the effect below sends a 3 that is no longer new.
  const [state, store] = useReducerStore(
    () => ({ ...initialPhrasesPageState(), handledCreateSeq }),
    phrasesPageReducer,
  )
  const { snapshot, filter, search, selection, groupComposer, dialog, running } = state
  const { groups, phrases } = snapshot
  const actions = usePhrasesActions(store)
  usePhrasesSnapshots(store)

  useEffect(() => {
    store.send({ type: 'consume_create_seq', seq: createSeq })
    // Reports the number to the parent as well, because the store that has just consumed it ends
    // with this screen.
    setHandledCreateSeq(createSeq)
  }, [store, createSeq, setHandledCreateSeq])

  // Computed from all phrases and not from the found ones, so the codes don't change with the
  // filter or search.
  const defaultCodes = useDefaultCodes(phrases)
  // The field shows `search` at once, while filtering uses this copy, which may lag behind during
  // fast typing. What depends on the results should read `query`, so that it matches the list on
  // screen.
  const query = useDeferredValue(search)
  const found = useMemo(
    () => filterPhrases({ groups, phrases }, filter, query, defaultCodes),
    [groups, phrases, filter, query, defaultCodes],
  )
  // Reordering needs the full sequence: in search results two neighbours may have hidden phrases
  // between them. A query of spaces alone counts as no search.
  const isSortable = !selection && !query.trim()
  const syncStatus = syncStatusView(snapshot.sync, Boolean(running.sync))

  // The effect below returns `close` as its cleanup. It therefore runs when the number of phrases
  // changes and when the screen goes away, but not when the screen first appears.
  const menu = useContextMenu()
  // Closes the context menu when phrases are added or deleted: its own phrase may be among them.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the number of phrases changes
  useEffect(() => menu.close, [menu.close, phrases.length])
  const navigation = useRowNavigation()

  const endSelection = (event: KeyboardEvent) => {
    // Escape ends selection mode, unless a dialog above the list has already handled the key.
    if (event.key !== 'Escape' || event.defaultPrevented || !selection) return
    // Marks the key as handled for listeners further out, by the same convention as the check
    // above.
    event.preventDefault()
    store.send({ type: 'toggle_select_mode' })
  }

  // `GroupBar` has the group's id as its key, so switching to another group starts it afresh. The
  // message for an empty list is withheld while the snapshot is the `EMPTY_PHRASES_SNAPSHOT`
  // object itself; any other snapshot without phrases shows it. The editor and the confirmation
  // share the single `dialog` and `running.dialog`, so the editor is given null while a
  // confirmation is open.
  return (
    <section className="phrases list-screen" aria-label={t('常用语')} onKeyDown={endSelection}>
      <PhrasesHeader {...{ state, store, actions, syncStatus }} onOpenMenu={menu.openAtRight} />
      <div className="list-screen__toolbar">
        <SearchField
          query={search}
          placeholder={t('搜索常用语、输入码或分组')}
          label={t('搜索常用语')}
          clearLabel={t('清除搜索')}
          onChange={text => store.send({ type: 'search_input', search: text })}
          onEnterList={navigation.focusCurrent}
        />
      </div>
      {selection ? (
        <PhraseSelectionBar {...{ store, actions, groups, found, selection }} />
      ) : (
        <PhraseFilters {...{ state, store, actions }} />
      )}
      {groupComposer && (
        <GroupBar
          key={groupComposer.group?.id}
          {...{ groupComposer, store, actions }}
          isSaving={Boolean(running.groupName)}
        />
      )}
      {found.length > 0 && (
        <PhraseList
          {...{ groups, filter, selection, store, actions, found, defaultCodes, isSortable, navigation }}
          copiedId={state.copiedId}
          drawnCount={state.drawnCount}
          onOpenMenu={menu.openAtRight}
        />
      )}
      {found.length === 0 && (
        <div className="list-screen__body">
          {snapshot !== EMPTY_PHRASES_SNAPSHOT && (
            <EmptyPhrases isSearch={query.trim() !== ''} filter={filter} />
          )}
        </div>
      )}
      <PhrasesFooter
        count={found.length}
        isSortable={isSortable && found.length > 0}
        syncStatus={syncStatus}
        onSync={actions.sync}
      />
      <ContextMenu state={menu.state} onClose={menu.close} />
      <PhraseEditorDialog
        editor={dialog?.phase === 'editor' ? dialog : null}
        groups={groups}
        groupId={groupIdOf(filter)}
        isSaving={Boolean(running.dialog)}
        actions={actions}
        onClose={() => store.send({ type: 'close_dialog' })}
      />
      <ConfirmDialog
        question={useMemo(() => questionOf(dialog, t), [dialog, t])}
        isSubmitting={Boolean(running.dialog)}
        onConfirm={actions.submitConfirm}
        onCancel={() => store.send({ type: 'close_dialog' })}
      />
    </section>
  )
}
