/*
 * Lets the user narrow and order the list and switch selection on or off. The toolbar keeps no
 * state of its own: it draws the page state, and search, colour, sort and selection changes go to
 * the store as events. Menus are opened by the parent, which gets the clicked button as their
 * anchor. Colour and selection controls are left out in the trash.
 */
import { ArrowDownWideNarrow, ChevronDown, Folder, ListChecks } from 'lucide-react'
import { NOTE_COLOR_TAGS } from '#shared/notes/colors'
import type { FolderEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { ColorDot } from '../../widgets/ColorDot'
import { IconButton } from '../../widgets/IconButton'
import { SearchField } from '../../widgets/SearchField'
import type { ContextMenuEntry } from '../../widgets/useContextMenu'
import { colorItems, colorName } from '../color-items'
import { type NotesPageState, type NotesPageStore, notesViewOf } from '../page-state'
import { folderFilterLabel } from './folder-menu'

interface ListToolbarProps {
  state: NotesPageState
  store: NotesPageStore
  folders: FolderEntry[]
  /**
   * Takes finished menu entries, whereas `onOpenFolders` leaves building the entries to the
   * parent.
   */
  onOpenMenu: (button: Element, items: ContextMenuEntry[]) => void
  onOpenFolders: (button: Element) => void
  /** Called when the user moves from the search field down into the list. */
  onEnterList: () => void
}

/** Search, folder, colour and sort order of the list of notes. */
export function ListToolbar(props: ListToolbarProps) {
  const { state, store, folders, onOpenMenu, onOpenFolders, onEnterList } = props
  const { query, folderFilter, colorFilter, sortMode, selection } = state
  const { t } = useI18n()
  const isTrash = notesViewOf(state) === 'trash'
  const isSelecting = selection.phase === 'on'

  // Puts `all` before the real colours, so the same menu also removes the filter. `void` drops the
  // result of `send`, as the callback is not meant to return one.
  const colorChoices = colorItems(
    ['all', ...NOTE_COLOR_TAGS],
    colorFilter,
    color => void store.send({ type: 'color.set', colorFilter: color }),
    t,
  )

  // Handlers pass `currentTarget`, the button itself, since `target` could be the icon or text
  // inside it and the menu would be placed by that. The colour button shows only a dot, so its
  // label names the chosen colour. The sort button's text is the order now in force, not the one
  // that a click brings.
  return (
    <div className="list-screen__toolbar">
      <SearchField
        query={query}
        placeholder={t('搜索笔记…')}
        onChange={text => store.send({ type: 'query.set', query: text })}
        onEnterList={onEnterList}
      />
      <Button
        variant="ghost"
        aria-haspopup="menu"
        className="notes-folder"
        onClick={event => onOpenFolders(event.currentTarget)}
      >
        <Folder aria-hidden />
        <span>{folderFilterLabel(folderFilter, folders, t)}</span>
        <ChevronDown aria-hidden />
      </Button>
      {!isTrash && (
        <Button
          variant="ghost"
          aria-haspopup="menu"
          aria-label={colorName(colorFilter, t)}
          onClick={event => onOpenMenu(event.currentTarget, colorChoices)}
        >
          <ColorDot color={colorFilter} />
          <ChevronDown aria-hidden />
        </Button>
      )}
      <Button variant="ghost" onClick={() => store.send({ type: 'sort.toggle' })}>
        <ArrowDownWideNarrow aria-hidden />
        {t(sortMode === 'updated' ? '最近修改优先' : '创建时间优先')}
      </Button>
      {!isTrash && (
        <IconButton
          label={t(isSelecting ? '退出多选' : '多选')}
          isPressed={isSelecting}
          onClick={() => store.send({ type: 'selection.toggleMode' })}
        >
          <ListChecks />
        </IconButton>
      )}
    </div>
  )
}
