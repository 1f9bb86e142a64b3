/*
 * Builds the menu entries for one dictation from what it still has: text, a recording, both or
 * neither. Copying and exporting call their action directly, while deleting and converting to a
 * note go through `confirm`, so that the user is asked first.
 */
import { Copy, NotebookPen, RotateCcw, Share, Trash2 } from 'lucide-react'
import type { Translate } from '#shared/i18n/translate'
import { textExportItems } from '../widgets/text-export-items'
import type { ContextMenuEntry } from '../widgets/useContextMenu'
import type { HistoryRecord } from './history-record'
import type { HistoryActions } from './useHistoryActions'

type MenuActions = Pick<HistoryActions, 'copyText' | 'exportRecordings' | 'exportText' | 'confirm'> & {
  /** Opens the dialog that recognises the recording again; only developers have it. */
  replay?: (record: HistoryRecord) => void
}

/**
 * Shared by all separators, since it holds no data of its own.
 */
const SEPARATOR = { kind: 'separator' } as const

/** The context menu of a dictation. */
export function buildHistoryMenu(
  record: HistoryRecord,
  actions: MenuActions,
  t: Translate,
): ContextMenuEntry[] {
  const { entry, hasText, isTextAwaited, sessionId } = record
  // Ends with a separator because the text formats follow it in the same submenu.
  const recordingExport = [
    { label: t('录音文件'), onClick: () => actions.exportRecordings([sessionId]) },
    SEPARATOR,
  ]
  const deleteEntry = () => actions.confirm({ kind: 'delete_entry', entry })
  // With a recording, deleting opens a submenu that offers the recording alone or the whole entry.
  // Without one there is nothing to choose, so the item acts at once. The result is spread into
  // the last item, which therefore gets either `children` or `onClick`.
  const deletion = entry.hasAudio
    ? {
        children: [
          { label: t('录音文件'), onClick: () => actions.confirm({ kind: 'delete_recording', entry }) },
          { label: t('记录'), danger: true, onClick: deleteEntry },
        ],
      }
    : { onClick: deleteEntry }
  const { replay } = actions
  // Only added to the menu if `replay` is given and there is a recording to play.
  const replayItem = { label: t('调试回放'), icon: <RotateCcw />, onClick: () => replay?.(record) }

  return [
    { label: t('复制'), icon: <Copy />, disabled: !hasText, onClick: () => actions.copyText(record) },
    {
      label: t('导出'),
      icon: <Share />,
      children: [
        ...(entry.hasAudio ? recordingExport : []),
        ...textExportItems(format => actions.exportText(record, format), !hasText),
      ],
    },
    {
      label: t('转为笔记'),
      icon: <NotebookPen />,
      // A dictation whose text is still to come can't become a note: the text would never get there.
      disabled: isTextAwaited,
      onClick: () => actions.confirm({ kind: 'convert_to_note', entry }),
    },
    ...(replay && entry.hasAudio ? [replayItem] : []),
    SEPARATOR,
    { label: t('删除'), icon: <Trash2 />, danger: true, ...deletion },
  ]
}
