/*
 * Puts the notes screen together and connects it with the store, the actions and the menus.
 * `useNoteList` turns the page state and the notes into `found`, all matches, and `groups`, the
 * sections to draw. Counts, selection and focus work on `found`, while rows come from `groups`.
 * Row clicks go to the store first and open a note only if it declines. When the list returns
 * after a note was open, focus goes back to that note's row.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
} from 'react'
import type { FolderEntry, NoteEntry } from '#shared/notes/records'
import { WELCOME_NOTE_ID } from '#shared/notes/requests'
import { useI18n } from '../../base/i18n'
import { ListEnd } from '../../widgets/ListEnd'
import type { useContextMenu } from '../../widgets/useContextMenu'
import { useRowNavigation } from '../../widgets/useRowNavigation'
import { type NotesPageState, type NotesPageStore, notesViewOf } from '../page-state'
import type { NotesActions } from '../useNotesActions'
import { BatchBar } from './BatchBar'
import { EmptyList } from './EmptyList'
import { buildFolderMenu } from './folder-menu'
import { ListHeader } from './ListHeader'
import { ListToolbar } from './ListToolbar'
import type { NoteListRecord } from './list-index'
import { NoteRow } from './NoteRow'
import { buildNoteMenu } from './note-menu'
import { useNoteList } from './useNoteList'
import type { Trash } from './useTrash'
import './NotesList.css'
import '../../widgets/list-screen.css'

interface NotesListProps {
  state: NotesPageState
  store: NotesPageStore
  /** The notes to show. `null` until those of the trash are loaded. */
  notes: NoteEntry[] | null
  folders: FolderEntry[]
  trash: Pick<Trash, 'hasFailed' | 'tryAgain'>
  /** The note that was open last. Its row gets the focus when the list returns. */
  lastOpenId: string | null
  actions: NotesActions
  menu: ReturnType<typeof useContextMenu>
  welcome: ReactNode
}

/** The list of notes, with its search, filters and selection. */
export function NotesList(props: NotesListProps) {
  const { state, store, notes, folders, trash, lastOpenId, actions, menu, welcome } = props
  const { folderFilter, selection, query, colorFilter } = state
  const { t } = useI18n()
  const view = notesViewOf(state)
  // `NONE` is a constant, so the hook gets the same array on each render while the notes are
  // `null`; a literal `[]` would be a new value each time.
  const { found, groups, isArriving, today } = useNoteList(state, notes ?? NONE)
  const folderNames = useMemo(() => new Map(folders.map(({ id, name }) => [id, name])), [folders])

  const { listProps, focusRow, focusCurrent } = useRowNavigation()
  // The index in `found` serves as the row number, so rows have to be drawn in the order of
  // `found`. If the note is no longer listed, or its row can't be focused, `focusCurrent` takes
  // over.
  useFocusOnReturn(() => {
    const place = found.findIndex(({ sessionId }) => sessionId === lastOpenId)
    if (place < 0 || !focusRow(place)) focusCurrent()
  })

  const openRow = useCallback(
    ({ sessionId }: NoteListRecord) => {
      // A falsy answer means that the store did not take the toggle, and the click opens the note
      // instead. Asking the store keeps the selection out of the dependencies, so the callback
      // stays the same while notes are ticked.
      if (!store.send({ type: 'selection.toggleOne', sessionId })) actions.open(sessionId)
    },
    [store, actions],
  )
  // Taken out of `menu` so that `openRowMenu` depends on the two functions and not on the object
  // around them.
  const { open: openMenu, openFromElement } = menu
  const openRowMenu = useCallback(
    ({ entry }: NoteListRecord, event: MouseEvent, button?: Element) => {
      const items = buildNoteMenu({ note: entry, view, folders, t, actions })
      if (button) openFromElement(button, items)
      else openMenu(event, items)
    },
    [view, folders, t, actions, openMenu, openFromElement],
  )
  // Gets `openMenu` as well, so entries of the folder menu can open a menu themselves. It isn't
  // memoized, since it goes to the toolbar and not to the memoized rows.
  const openFolders = (button: Element) =>
    menu.openBelow(button, buildFolderMenu({ store, folders, t, openMenu }))

  // Outside selection Escape is left alone, so its default action stays available.
  const endSelection = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || selection.phase === 'off') return
    event.preventDefault()
    store.send({ type: 'selection.toggleMode' })
  }

  // The folder name is given only when all folders are listed together; under a folder filter it
  // would repeat on each row. `isSelected` is `undefined` outside selection, which the row takes
  // as its sign to open notes.
  const rowOf = (record: NoteListRecord) => (
    <NoteRow
      key={record.sessionId}
      {...{ record, today }}
      folderName={folderFilter === 'all' && record.folderId ? folderNames.get(record.folderId) : undefined}
      isSelected={selection.phase === 'on' ? selection.ids.has(record.sessionId) : undefined}
      onOpen={openRow}
      onMenu={openRowMenu}
    />
  )
  // `every` is true for an empty array, so no notes and the welcome note alone both count as new.
  // While `notes` is `null` the result is `undefined`, and the welcome doesn't flash up during
  // loading.
  const isNew = view === 'notes' && notes?.every(({ sessionId }) => sessionId === WELCOME_NOTE_ID)
  // The colour is ignored in the trash, where the toolbar offers no way to change it. A query of
  // blanks doesn't count as a filter.
  const isFiltered = query.trim() !== '' || (view === 'notes' && colorFilter !== 'all')

  // `ListEnd` is drawn only while rows are held back: with `visibleCount` 50 and 120 found it asks
  // for more, with 30 found it is absent.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape ends the selection wherever the focus is
    <div className="list-screen" onKeyDown={endSelection}>
      <ListHeader {...{ state, actions }} count={found.length} isTrashEmpty={!notes?.length} />
      <ListToolbar
        {...{ state, store, folders }}
        onOpenMenu={menu.openBelow}
        onOpenFolders={openFolders}
        onEnterList={() => focusRow(0)}
      />
      {notes && selection.phase === 'on' && (
        <BatchBar {...{ state, store, actions, found, notes }} selected={selection.ids} />
      )}
      <div className="list-screen__body">
        {found.length > 0 && (
          <div className="list-screen__rows" {...listProps}>
            {groups.map(({ label, records }) => (
              <section key={label} aria-label={label ? t(label) : undefined}>
                {label && <h2>{t(label)}</h2>}
                <ul>{records.map(rowOf)}</ul>
              </section>
            ))}
            {state.visibleCount < found.length && (
              <ListEnd onReached={() => store.send({ type: 'page.loadMore', total: found.length })}>
                {t('加载更多…')}
              </ListEnd>
            )}
          </div>
        )}
        {found.length === 0 && (
          <EmptyList {...{ view, isFiltered, trash }} isLoading={!notes || isArriving} />
        )}
        {isNew && !isFiltered && welcome}
      </div>
    </div>
  )
}

const NONE: NoteEntry[] = []

/** Calls `focus` when the list returns from an open note, since the focused element was part of that. */
function useFocusOnReturn(focus: () => void): void {
  // Survives only where React keeps the component's state while it tears down its effects, as for
  // hidden content. After a real unmount it starts again as `false`, and focus isn't moved.
  const hasLeft = useRef(false)
  const returnFocus = useEffectEvent(focus)
  // The cleanup marks the leaving, so the first run does nothing. Focus is moved only if it has
  // fallen back to the body; an element that has it by now keeps it.
  useEffect(() => {
    if (hasLeft.current && document.activeElement === document.body) returnFocus()
    return () => {
      hasLeft.current = true
    }
  }, [])
}
