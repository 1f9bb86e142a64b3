/*
 * Offers bulk actions for the ticked dictations. Ticking works on the entries found by the current
 * search, but export and deletion work on the whole selection, including entries that the search
 * now hides.
 */
import type { HistoryEntry } from '#shared/history/records'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { SelectionBar } from '../widgets/SelectionBar'
import type { HistoryRecord } from './history-record'
import type { HistoryPageState, HistoryPageStore } from './page-state'
import type { HistoryActions } from './useHistoryActions'

interface HistorySelectionBarProps {
  state: Pick<HistoryPageState, 'exporting'>
  store: HistoryPageStore
  actions: Pick<HistoryActions, 'exportRecordings' | 'confirm'>
  found: HistoryRecord[]
  /** All dictations: the selection survives a new search, so it may hold some that aren't in `found`. */
  history: HistoryEntry[]
  /** False until all entries have arrived. */
  isWhole: boolean
  selected: ReadonlySet<string>
}

/** Toolbar for the selected dictations: exports their recordings or deletes them. */
export function HistorySelectionBar(props: HistorySelectionBarProps) {
  const { state, store, actions, found, history, isWhole, selected } = props
  const { t } = useI18n()
  // Filters `history` rather than `found`: with 3 selected entries, of which 2 have audio and 1 of
  // those is hidden by the search, both recordings are exported. Without any recording, the export
  // button is left out.
  const recorded = history.filter(({ sessionId, hasAudio }) => hasAudio && selected.has(sessionId))
  const isExporting = state.exporting === 'running'
  // `found` may still grow while entries arrive, so the bar gets `null` instead of an incomplete
  // list. Deletion passes a copy of the selected ids to the confirmation.
  return (
    <SelectionBar
      foundIds={isWhole ? found.map(({ sessionId }) => sessionId) : null}
      selected={selected}
      onToggleAll={visibleIds => store.send({ type: 'selection.toggleAll', visibleIds })}
    >
      {recorded.length > 0 && (
        <Button
          size="sm"
          variant="ghost"
          disabled={isExporting}
          onClick={() => actions.exportRecordings(recorded.map(({ sessionId }) => sessionId))}
        >
          {t(isExporting ? '导出中…' : '导出录音')}
        </Button>
      )}
      <Button
        size="sm"
        variant="ghost"
        disabled={selected.size === 0}
        onClick={() => actions.confirm({ kind: 'delete_selected', ids: [...selected] })}
      >
        {t('删除')}
      </Button>
    </SelectionBar>
  )
}
