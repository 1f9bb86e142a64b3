/*
 * Builds the context menu of one note as plain data, in one form for the trash and another for the
 * list. Each click passes the note, or its id, to a callback in `actions`, so the menu itself
 * changes nothing. Deletions go through `confirm`, which receives the kind of deletion and its
 * note. What the note holds shapes the entries: a recording adds an export and splits the deletion
 * in two, and attachments add another export.
 */
import { Copy, FolderInput, Palette, RotateCcw, Share, Trash2 } from 'lucide-react'
import type { Translate } from '#shared/i18n/translate'
import { NOTE_COLOR_TAGS, type NoteColorTag } from '#shared/notes/colors'
import { EXPORT_FORMATS, type ExportFormat } from '#shared/notes/export-formats'
import type { FolderEntry, NoteEntry } from '#shared/notes/records'
import { textExportItems } from '../../widgets/text-export-items'
import type { ContextMenuEntry, ContextMenuItem } from '../../widgets/useContextMenu'
import { colorItems } from '../color-items'
import type { NoteConfirmAction } from '../page-state'

export interface NoteMenuActions {
  copyText: (note: NoteEntry) => void
  exportRecordings: (sessionIds: string[]) => void
  exportText: (format: ExportFormat, note: NoteEntry) => void
  exportMarkdownBundle: (note: NoteEntry) => void
  changeColor: (note: NoteEntry, colorTag: NoteColorTag) => void
  moveToFolder: (note: NoteEntry, folderId: string | null) => void
  restore: (note: NoteEntry) => void
  confirm: (action: NoteConfirmAction) => void
}

interface NoteMenuRequest {
  note: NoteEntry
  view: 'notes' | 'trash'
  folders: FolderEntry[]
  t: Translate
  actions: NoteMenuActions
}

const SEPARATOR = { kind: 'separator' } as const

/** The context menu of a note in the list or in the trash. */
export function buildNoteMenu({ note, view, folders, t, actions }: NoteMenuRequest): ContextMenuEntry[] {
  // A note in the trash can only be restored or deleted for good; the early return keeps all other
  // entries away from it.
  if (view === 'trash') {
    return [
      { label: t('恢复'), icon: <RotateCcw />, onClick: () => actions.restore(note) },
      SEPARATOR,
      {
        label: t('永久删除'),
        icon: <Trash2 />,
        danger: true,
        onClick: () => actions.confirm({ kind: 'permanent_delete', entry: note }),
      },
    ]
  }

  const textExports: ContextMenuItem[] = textExportItems(format => actions.exportText(format, note))
  const recordingExport = {
    label: t('录音文件'),
    onClick: () => actions.exportRecordings([note.sessionId]),
  }
  const bundleExport = {
    label: t('Markdown（含附件）'),
    onClick: () => actions.exportMarkdownBundle(note),
  }
  // Puts the bundle right behind the Markdown export: with `md` at index 1 it goes in at index 2.
  // This holds only while `textExportItems` returns its items in the order of `EXPORT_FORMATS`.
  if (note.attachments.length > 0) textExports.splice(EXPORT_FORMATS.indexOf('md') + 1, 0, bundleExport)
  // `null` stands for no folder. A note without a `folderId` is compared as `null` too, so that
  // the uncategorized choice is checked for it.
  const folderChoice = (label: string, folderId: string | null): ContextMenuItem => ({
    label,
    checked: (note.folderId ?? null) === folderId,
    onClick: () => actions.moveToFolder(note, folderId),
  })

  return [
    { label: t('复制'), icon: <Copy />, onClick: () => actions.copyText(note) },
    {
      label: t('导出'),
      icon: <Share />,
      children: [...(note.hasAudio ? [recordingExport] : []), ...textExports],
    },
    {
      label: t('更改颜色'),
      icon: <Palette />,
      children: colorItems(NOTE_COLOR_TAGS, note.colorTag, color => actions.changeColor(note, color), t),
    },
    {
      label: t('移动到…'),
      icon: <FolderInput />,
      children: [
        folderChoice(t('未分类'), null),
        ...folders.map(folder => folderChoice(folder.name, folder.id)),
      ],
    },
    SEPARATOR,
    deletion(),
  ]

  // With a recording, the entry opens a submenu and has no click of its own, so the user must
  // choose between recording and note. Without one, it asks to delete the note directly.
  function deletion(): ContextMenuItem {
    const deleteNote = () => actions.confirm({ kind: 'delete_note', entry: note })
    const item = { label: t('删除'), icon: <Trash2 />, danger: true }
    if (!note.hasAudio) return { ...item, onClick: deleteNote }
    const deleteRecording = () => actions.confirm({ kind: 'delete_recording', entry: note })
    return {
      ...item,
      children: [
        { label: t('录音文件'), onClick: deleteRecording },
        { label: t('笔记'), danger: true, onClick: deleteNote },
      ],
    }
  }
}
