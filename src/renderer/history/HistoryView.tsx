/*
 * Renders past dictations from the shared snapshot together with a reducer store that holds the
 * search, filters, open card, selection and pending confirmation. The entries pass through the
 * list hook, which yields the matches and their day groups, and each entry becomes a row or, if it
 * is the open one, a card. Input travels the other way, as actions sent to the store. An effect
 * brings the store back in line whenever the history changes, so that it doesn't refer to deleted
 * entries.
 */
import { ListChecks } from 'lucide-react'
import {
  type ComponentType,
  type KeyboardEvent,
  type MouseEvent,
  Suspense,
  useCallback,
  useEffect,
  useState,
} from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useIsListComplete, useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { useInlineCorrection } from '../correction/useInlineCorrection'
import { Button } from '../widgets/Button'
import { ConfirmDialog } from '../widgets/ConfirmDialog'
import { ContextMenu } from '../widgets/ContextMenu'
import { ListEnd } from '../widgets/ListEnd'
import { useContextMenu } from '../widgets/useContextMenu'
import { useRowNavigation } from '../widgets/useRowNavigation'
import { EmptyHistory } from './EmptyHistory'
import { HistoryCard } from './HistoryCard'
import { HistoryRow } from './HistoryRow'
import { HistorySelectionBar } from './HistorySelectionBar'
import { HistoryToolbar } from './HistoryToolbar'
import { buildHistoryMenu } from './history-menu'
import type { HistoryRecord } from './history-record'
import { historyPageReducer, initialHistoryPageState } from './page-state'
import { questionOf } from './questions'
import { useHistoryActions } from './useHistoryActions'
import { useHistoryList } from './useHistoryList'
import './HistoryView.css'
import '../widgets/list-screen.css'

interface HistoryViewProps {
  /** Dialog in which developers recognise a recording again. Loaded when first opened. */
  ReplayDialog: ComponentType<{ sessionId: string; text: string; onClose: () => void }>
}

/** The history screen: past dictations, with the recordings that are still there. */
export function HistoryView({ ReplayDialog }: HistoryViewProps) {
  // Demo mode has a history of its own: reset the whole screen when it starts or ends.
  const workspace = useSnapshot(({ demoMode }) => demoMode.revision)
  // React discards the state of a component whose key changes, so the store, the search and the
  // selection all start anew.
  return <HistoryScreen key={workspace} ReplayDialog={ReplayDialog} />
}

function HistoryScreen({ ReplayDialog }: HistoryViewProps) {
  const isDeveloper = useDesktopApi().__dev !== undefined
  const { t } = useI18n()
  const history = useSnapshot(snapshot => snapshot.history)
  // The first entry's card starts out open; with an empty history none does.
  const [state, store] = useReducerStore(() => initialHistoryPageState(history), historyPageReducer)
  const { expanded, selection, confirm, copiedId } = state
  const { found, groups } = useHistoryList(state, history)
  const isSelecting = selection.phase === 'on'
  const isFiltered = state.query !== '' || state.dateRange !== 'all'
  const isOldestFirst = state.sortOrder === 'asc'
  // The second argument is true in the cases where entries that haven't arrived matter: selecting
  // all, searching or filtering, and starting with the oldest. Plain browsing from the newest can
  // do with a partial list.
  const isWhole = useIsListComplete('history', isSelecting || isFiltered || isOldestFirst)
  // The newest entries arrive first. Until all have arrived, "nothing found" and a list that starts with the
  // oldest would be wrong: show a spinner instead.
  const isLooking = !isWhole && (found.length === 0 || isOldestFirst)
  const correction = useInlineCorrection()
  const actions = useHistoryActions(store)
  // `listProps` belongs on the element that holds the rows; `focusRow(0)` lets the toolbar hand
  // the focus to the first of them.
  const { listProps, focusRow } = useRowNavigation()

  // A correction belongs to the card on which it was started: discard it when that entry is deleted or a card
  // is opened.
  const { revert } = correction
  // Reads the open entry from the store, not from `expanded`, so that opening a card doesn't run
  // the effect again. The id must be read before the reconcile below: that replaces a deleted
  // entry by the first one, and the correction would then never be discarded.
  useEffect(() => {
    const openId = store.read().expanded?.sessionId
    const validIds = new Set(history.map(({ sessionId }) => sessionId))
    if (openId && !validIds.has(openId)) revert()
    // With a, b and c in the list and b open, deleting b opens a. If the user has closed all
    // cards, none opens.
    store.send({ type: 'row.reconcile', validIds, firstId: history[0]?.sessionId ?? null })
  }, [store, history, revert])
  const openRow = useCallback(
    ({ sessionId }: HistoryRecord) => {
      // Doubles as the test for selection mode: `send` returns false if the action changed
      // nothing, as is the case when the mode is off. Only then does the click open a card.
      if (store.send({ type: 'selection.toggleOne', sessionId })) return
      revert()
      store.send({ type: 'row.toggleExpand', sessionId })
    },
    [store, revert],
  )

  // The dialog is mounted only while a record is set here. The setter itself serves as the menu's
  // `replay` action.
  const [replayed, replay] = useState<HistoryRecord | null>(null)
  const menu = useContextMenu()
  const { open: openMenu, openFromElement } = menu
  const openEntryMenu = useCallback(
    (record: HistoryRecord, event: MouseEvent, button?: Element) => {
      // `buildHistoryMenu` leaves the replay item out when `replay` is undefined, so only
      // developers get it.
      const items = buildHistoryMenu(record, { ...actions, replay: isDeveloper ? replay : undefined }, t)
      if (button) openFromElement(button, items)
      else openMenu(event, items)
    },
    [actions, isDeveloper, t, openMenu, openFromElement],
  )

  // `void` drops the boolean that `send` returns.
  const toggleSelection = () => void store.send({ type: 'selection.toggleMode' })
  const endSelection = (event: KeyboardEvent) => {
    // Ignores Escape when a dialog above the list has already handled it.
    if (event.key !== 'Escape' || event.defaultPrevented || !isSelecting) return
    // Marks the key as handled, so that an outer listener with the same check as above ignores it.
    event.preventDefault()
    // The check above has made sure that the mode is on, so this can only end it.
    toggleSelection()
  }

  // Draws one entry. While selecting, even the open entry is a plain row, so that it can be ticked
  // like the others; `expanded` isn't touched for that.
  const entryOf = (record: HistoryRecord) => {
    const { sessionId } = record
    const shared = {
      record,
      isCopied: copiedId === sessionId,
      onCopy: actions.copyText,
      onMenu: openEntryMenu,
    }
    if (expanded?.sessionId !== sessionId || isSelecting) {
      // Three values: undefined when selection mode is off, otherwise whether this entry is
      // ticked.
      const isSelected = isSelecting ? selection.ids.has(sessionId) : undefined
      return <HistoryRow key={sessionId} {...shared} isSelected={isSelected} onOpen={openRow} />
    }
    // `expanded` can't be null here: its id would have been undefined, which differs from every
    // `sessionId`, and the row would have been returned.
    const { showRaw } = expanded
    return <HistoryCard key={sessionId} {...shared} {...{ showRaw, store, actions, correction }} />
  }

  return (
    <section className="history list-screen" aria-label={t('识别历史')} onKeyDown={endSelection}>
      <header className="list-screen__header">
        <h1>{t('识别历史')}</h1>
        <p>{t('按时间查看全部输出')}</p>
        <Button variant="ghost" aria-pressed={isSelecting} onClick={toggleSelection}>
          <ListChecks aria-hidden />
          {t(isSelecting ? '完成多选' : '多选')}
        </Button>
      </header>
      <HistoryToolbar {...{ state, store }} onOpenMenu={menu.openBelow} onEnterList={() => focusRow(0)} />
      {isSelecting && (
        <HistorySelectionBar
          {...{ state, store, actions, found, history, isWhole }}
          selected={selection.ids}
        />
      )}
      <div className="list-screen__body">
        {(isLooking || found.length === 0) && <EmptyHistory {...{ isLooking, isFiltered }} />}
        {!isLooking && found.length > 0 && (
          <div className="list-screen__rows" {...listProps}>
            {groups.map(({ dateKey, heading, weekday, records }) => (
              <section key={dateKey} aria-label={heading}>
                <h2>
                  {heading} <span className="history-weekday">{weekday}</span>
                </h2>
                <ul>{records.map(entryOf)}</ul>
              </section>
            ))}
            {state.visibleCount < found.length && (
              <ListEnd onReached={() => store.send({ type: 'page.loadMore', total: found.length })}>
                {t('向下滚动，查看更多输出')}
              </ListEnd>
            )}
          </div>
        )}
      </div>
      <ContextMenu state={menu.state} onClose={menu.close} />
      <ConfirmDialog
        question={confirm.phase === 'closed' ? null : questionOf(confirm.action, t)}
        isSubmitting={confirm.phase === 'submitting'}
        onConfirm={actions.submitConfirm}
        onCancel={() => store.send({ type: 'confirm.cancel' })}
      />
      <Suspense>
        {replayed && (
          <ReplayDialog
            sessionId={replayed.sessionId}
            text={replayed.copyText}
            onClose={() => replay(null)}
          />
        )}
      </Suspense>
    </section>
  )
}
