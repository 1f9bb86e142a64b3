/*
 * Draws the commands for the ticked notes. Selected ids are matched with the loaded entries, and
 * those entries decide whether the recording export is offered and what either export receives,
 * while deletion only asks for confirmation with the raw ids. Ticking everything goes back to the
 * store as an event. Both export buttons follow the same transfer phase, so neither can start
 * while an export is running.
 */
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { useIsListComplete } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { SelectionBar } from '../../widgets/SelectionBar'
import type { NotesPageState, NotesPageStore } from '../page-state'
import type { NotesActions } from '../useNotesActions'
import type { NoteListRecord } from './list-index'

interface BatchBarProps {
  state: NotesPageState
  store: NotesPageStore
  actions: Pick<NotesActions, 'exportRecordings' | 'exportSelectedMarkdown' | 'confirm'>
  /** All notes that were found, also those that are not rendered yet. */
  found: NoteListRecord[]
  selected: ReadonlySet<string>
  notes: NoteEntry[]
}

/** Toolbar for the selected notes: exports or deletes them. */
export function BatchBar({ state, store, actions, found, notes, selected }: BatchBarProps) {
  const { t } = useI18n()
  const isWhole = useIsListComplete('notes', true)
  const isExporting = state.transfer.phase === 'exporting'
  const byId = new Map(notes.map(note => [note.sessionId, note]))
  // An id without a loaded entry yields an empty array, which `flatMap` drops: with `a` and `b`
  // selected but only `a` loaded, the result holds just `a`.
  const selectedNotes = [...selected].flatMap(id => byId.get(id) ?? [])
  const recorded = selectedNotes.filter(({ hasAudio }) => hasAudio)
  // Deletion relies on the default for `isDisabled`; the exports pass their own condition.
  const command = (label: string, run: () => void, isDisabled = selected.size === 0) => (
    <Button size="sm" variant="ghost" disabled={isDisabled} onClick={run}>
      {label}
    </Button>
  )
  // `foundIds` stays `null` until the list is reported complete, so a partial list is never handed
  // over as the full set.
  return (
    <SelectionBar
      foundIds={isWhole ? found.map(({ sessionId }) => sessionId) : null}
      selected={selected}
      onToggleAll={visibleIds => store.send({ type: 'selection.toggleAll', visibleIds })}
    >
      {recorded.length > 0 &&
        command(
          t(isExporting ? '导出中…' : '导出录音'),
          () => actions.exportRecordings(recorded.map(({ sessionId }) => sessionId)),
          isExporting,
        )}
      {command(
        t(isExporting ? '导出中…' : '导出 Markdown'),
        () => actions.exportSelectedMarkdown(selectedNotes),
        isExporting || selected.size === 0,
      )}
      {command(t('删除'), () => actions.confirm({ kind: 'delete_selected', ids: [...selected] }))}
    </SelectionBar>
  )
}
