/*
 * Draws the body of the dictionary screen: a toolbar, then either the rows or a message that says
 * why there are none, then the content passed as children. It holds no state: the parent hands it
 * the view it computed, and input goes back as store events or calls of actions, which bring new
 * props. Rows are rendered in growing portions, extended when the list's end is reached or when a
 * highlighted row lies further down. The Tabs.Content in it needs the Tabs.Root that
 * DictionaryView puts around it.
 */
import { BookA, SearchX } from 'lucide-react'
import { Tabs } from 'radix-ui'
import { type ReactNode, useEffect, useId } from 'react'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { ControlHint } from '../widgets/control-hint'
import { ListEnd } from '../widgets/ListEnd'
import { SearchField } from '../widgets/SearchField'
import { SegmentedTabs } from '../widgets/SegmentedTabs'
import { useRowNavigation } from '../widgets/useRowNavigation'
import { DictionaryRow } from './DictionaryRow'
import type { DictionaryActions } from './dictionary-actions'
import type { DictionaryFilters, DictionaryListView } from './dictionary-list'
import type { DictionaryViewState, DictionaryViewStore } from './dictionary-view-state'
import './DictionaryList.css'

interface DictionaryListProps {
  state: Pick<DictionaryViewState, 'search' | 'visibleCount' | 'rowEdit' | 'highlight' | 'contactsPanel'>
  store: DictionaryViewStore
  actions: Pick<DictionaryActions, 'add' | 'remove' | 'toggle' | 'saveEdit'>
  filters: DictionaryFilters
  /**
   * Computed by DictionaryView from the deferred search, so while the user types it can lag behind
   * `state.search`, which the field shows.
   */
  list: DictionaryListView
  /** Content below the terms: the panel with the names of the user's contacts. */
  children: ReactNode
}

/** The list of terms, with its search field and filters. */
export function DictionaryList({ state, store, actions, filters, list, children }: DictionaryListProps) {
  const { t } = useI18n()
  const { search, rowEdit, highlight, contactsPanel } = state
  // One hidden text serves the whole list: the paragraph carries this id and ControlHint gets it
  // as its value.
  const pauseHintId = useId()
  const rows = list.kind === 'rows' ? list.rows : []
  // Rows that are added while scrolling would push the open contacts panel out of sight: render all.
  const visibleCount = contactsPanel ? rows.length : state.visibleCount
  const { listProps, focusCurrent } = useRowNavigation()
  // This is -1 when no row is highlighted or the filter or search hides that row. The index counts
  // all matching rows, not just those rendered so far.
  const recentPlace = rows.findIndex(({ key }) => key === highlight.key)
  // A highlighted row beyond the rendered portion has to be rendered before it can scroll itself
  // into view. Places count from zero: with 50 rows shown, the ListEnd below sends 50, the place
  // of the first row still left out. `void` drops the result of `send`, since an effect may return
  // nothing but a cleanup function.
  useEffect(() => void store.send({ type: 'rows.showUntil', place: recentPlace }), [store, recentPlace])
  return (
    <>
      {list.kind !== 'empty' && (
        <div className="list-screen__toolbar">
          <SearchField
            query={search}
            placeholder={t('搜索词条…')}
            onChange={query => store.send({ type: 'search.input', query })}
            onEnterList={focusCurrent}
          />
          <SegmentedTabs
            ariaLabel={t('词条筛选')}
            selected={filters.active}
            tabs={filters.tabs.map(({ filter, label, count }) => ({
              value: filter,
              label: `${t(label)} ${count}`,
            }))}
          />
        </div>
      )}
      <div className="list-screen__body">
        {list.kind === 'rows' ? (
          <Tabs.Content value={filters.active} className="list-screen__rows" {...listProps}>
            <p id={pauseHintId} hidden>
              {t('停用后，你的其他电脑上会删除该词条')}
            </p>
            <ControlHint value={pauseHintId}>
              <ul>
                {rows.slice(0, visibleCount).map(({ key, entry }) => (
                  <DictionaryRow
                    key={key}
                    termKey={key}
                    {...{ entry, store, actions }}
                    editedText={rowEdit?.key === key ? rowEdit.value : null}
                    isRecent={highlight.key === key}
                  />
                ))}
              </ul>
            </ControlHint>
            {visibleCount < rows.length && (
              <ListEnd onReached={() => store.send({ type: 'rows.showUntil', place: visibleCount })}>
                {t('加载更多…')}
              </ListEnd>
            )}
          </Tabs.Content>
        ) : (
          <EmptyDictionary {...{ list, store, actions }} />
        )}
        {children}
      </div>
    </>
  )
}

interface EmptyDictionaryProps {
  /**
   * Without the rows variant, the check for 'empty' leaves just 'nothing-found', so `query` and
   * `quickAdd` can be read without a cast.
   */
  list: Exclude<DictionaryListView, { kind: 'rows' }>
  store: DictionaryViewStore
  actions: Pick<DictionaryActions, 'add'>
}

/** Says why no terms are listed, and offers to add the searched word or to clear the filters. */
function EmptyDictionary({ list, store, actions }: EmptyDictionaryProps) {
  const { t } = useI18n()
  if (list.kind === 'empty') {
    return (
      <div className="list-screen__empty" role="status">
        <BookA aria-hidden />
        <p>{t('还没有自定义词条')}</p>
      </div>
    )
  }
  // `query` is trimmed and is '' when the filter alone hides the terms, which selects the other
  // message and button label. `quickAdd` is null for a full dictionary, an invalid word or a known
  // one: searching "bob" among paused terms while Bob is enabled offers no adding.
  const { query, quickAdd } = list
  return (
    <div className="list-screen__empty" role="status">
      <SearchX aria-hidden />
      <p>{query ? t('未找到包含「{{query}}」的词条', { query }) : t('当前筛选条件下没有词条')}</p>
      {quickAdd && (
        <Button onClick={() => actions.add(quickAdd, { clearSearch: true })}>
          {t('添加「{{word}}」', { word: quickAdd })}
        </Button>
      )}
      <Button variant="ghost" onClick={() => store.send({ type: 'filters.clear' })}>
        {t(query ? '清除筛选' : '查看全部')}
      </Button>
    </div>
  )
}
