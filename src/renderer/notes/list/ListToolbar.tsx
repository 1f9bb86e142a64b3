import { ArrowDownWideNarrow, ChevronDown, Folder, ListChecks, Search, X } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { NOTE_COLOR_TAGS } from '#shared/notes/colors'
import type { FolderEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import type { ContextMenuEntry } from '../../widgets/useContextMenu'
import { ColorDot, NOTE_COLOR_NAMES } from '../colors'
import { type ColorFilter, type NotesPageState, type NotesPageStore, notesViewOf } from '../page-state'
import { folderFilterLabel } from './folder-menu'
import './ListToolbar.css'

interface ListToolbarProps {
  state: NotesPageState
  store: NotesPageStore
  folders: FolderEntry[]
  onOpenMenu: (button: Element, items: ContextMenuEntry[]) => void
  onOpenFolders: (button: Element) => void
  /** The way from the search to what it has found. */
  onEnterList: () => void
}

/** Finds notes by their words, their folder and their colour. */
export function ListToolbar(props: ListToolbarProps) {
  const { state, store, folders, onOpenMenu, onOpenFolders, onEnterList } = props
  const { query, folderFilter, colorFilter, sortMode, selection } = state
  const { t } = useI18n()
  const isTrash = notesViewOf(state) === 'trash'
  const isSelecting = selection.phase === 'on'

  const colorName = (color: ColorFilter) => t(color === 'all' ? '全部颜色' : NOTE_COLOR_NAMES[color])
  const colorChoices = (['all', ...NOTE_COLOR_TAGS] as const).map(color => ({
    label: colorName(color),
    icon: <ColorDot color={color} />,
    checked: color === colorFilter,
    onClick: () => void store.send({ type: 'color.set', colorFilter: color }),
  }))
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown') return
    event.preventDefault()
    onEnterList()
  }

  return (
    <div className="notes-toolbar">
      <div className="notes-search">
        <Search aria-hidden />
        <input
          type="search"
          value={query}
          placeholder={t('搜索笔记…')}
          aria-label={t('搜索笔记…')}
          onChange={event => store.send({ type: 'query.set', query: event.target.value })}
          onKeyDown={handleKey}
        />
        {query && (
          <IconButton label={t('清空搜索')} onClick={() => store.send({ type: 'query.set', query: '' })}>
            <X />
          </IconButton>
        )}
      </div>
      <Button
        variant="ghost"
        aria-haspopup="menu"
        className="notes-toolbar__folder"
        onClick={event => onOpenFolders(event.currentTarget)}
      >
        <Folder aria-hidden />
        <span>{folderFilterLabel(folderFilter, folders, t)}</span>
        <ChevronDown className="notes-toolbar__chevron" aria-hidden />
      </Button>
      {!isTrash && (
        <Button
          variant="ghost"
          aria-haspopup="menu"
          aria-label={colorName(colorFilter)}
          onClick={event => onOpenMenu(event.currentTarget, colorChoices)}
        >
          <ColorDot color={colorFilter} />
          <ChevronDown className="notes-toolbar__chevron" aria-hidden />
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
