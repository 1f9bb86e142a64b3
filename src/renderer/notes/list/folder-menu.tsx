/*
 * Builds the entries of the menu that picks the folder shown in the list, and a second menu for
 * each real folder. The current filter is read from the store once, while the entries are built,
 * and decides which one is checked. Clicks only send actions to the store: renaming, creating and
 * deleting open a dialog or a confirmation first, so no folder changes here.
 */
import { Pencil, Trash2 } from 'lucide-react'
import type { MouseEvent } from 'react'
import type { Translate } from '#shared/i18n/translate'
import type { FolderEntry } from '#shared/notes/records'
import type { ContextMenuEntry, ContextMenuItem } from '../../widgets/useContextMenu'
import type { FolderFilter, NotesPageStore } from '../page-state'

export function folderFilterLabel(filter: FolderFilter, folders: FolderEntry[], t: Translate): string {
  if (filter === 'uncategorized') return t('未分类')
  if (filter === 'trash') return t('回收站')
  // `all` has no branch of its own and gets the fallback label, as does the id of a folder that is
  // gone from `folders`.
  return folders.find(({ id }) => id === filter)?.name ?? t('全部笔记')
}

interface FolderMenuRequest {
  store: NotesPageStore
  folders: FolderEntry[]
  t: Translate
  openMenu: (event: MouseEvent, items: ContextMenuEntry[]) => void
}

/** Menu for the folder that the list shows. A right click on a folder opens a menu to rename or delete it. */
export function buildFolderMenu({ store, folders, t, openMenu }: FolderMenuRequest): ContextMenuEntry[] {
  const current = store.read().folderFilter
  const place = (folderFilter: FolderFilter): ContextMenuItem => ({
    label: folderFilterLabel(folderFilter, folders, t),
    checked: folderFilter === current,
    onClick: () => void store.send({ type: 'folder.set', folderFilter }),
  })
  const ownMenu = (folder: FolderEntry): ContextMenuEntry[] => [
    {
      label: t('重命名'),
      icon: <Pencil />,
      onClick: () => void store.send({ type: 'folderDialog.openRename', folder }),
    },
    { kind: 'separator' },
    {
      label: t('删除文件夹'),
      icon: <Trash2 />,
      danger: true,
      onClick: () => void store.send({ type: 'confirm.open', action: { kind: 'delete_folder', folder } }),
    },
  ]
  return [
    place('all'),
    place('uncategorized'),
    ...folders.map(folder => ({
      ...place(folder.id),
      // Only entries made from `folders` get this: the fixed places have no `FolderEntry` to
      // rename or delete.
      onContextMenu: (event: MouseEvent) => openMenu(event, ownMenu(folder)),
    })),
    { kind: 'separator' },
    place('trash'),
    {
      label: t('新建文件夹'),
      onClick: () => void store.send({ type: 'folderDialog.openCreate' }),
    },
  ]
}
