/*
 * Draws the first `drawnCount` of the found phrases as sortable rows and asks the store for more
 * when the end of the list is reached. Clicks on a row go to the store, which either toggles its
 * selection or opens the editor, while copying, pinning, deleting and moving go through `actions`.
 * Pointer and keyboard sorting share one drag context, and a flag keeps the arrow keys from also
 * moving the focus during a drag.
 */
import { closestCenter, DndContext, PointerSensor, useSensor, useSensors } from '@dnd-kit/core'
import { SortableContext, sortableKeyboardCoordinates, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import { memo, useCallback, useMemo, useRef } from 'react'
import type { Translate } from '#shared/i18n/translate'
import type { Phrase, PhraseGroup } from '#shared/phrases/records'
import { useI18n } from '../base/i18n'
import { ListEnd } from '../widgets/ListEnd'
import { SortingKeys } from '../widgets/sorting-keys'
import { spokenSorting } from '../widgets/spoken-sorting'
import type { ContextMenuEntry } from '../widgets/useContextMenu'
import type { useRowNavigation } from '../widgets/useRowNavigation'
import { type DefaultCodes, resolveInputCode } from './codes/input-codes'
import { PhraseRow } from './PhraseRow'
import type { PhrasesPageState, PhrasesPageStore } from './phrases-page-state'
import type { PhrasesActions } from './usePhrasesActions'

interface PhraseListProps extends Pick<PhrasesPageState, 'filter' | 'selection' | 'copiedId' | 'drawnCount'> {
  groups: PhraseGroup[]
  store: PhrasesPageStore
  actions: PhrasesActions
  /**
   * All matches in the order of the list, including those that aren't drawn yet.
   */
  found: Phrase[]
  defaultCodes: DefaultCodes
  isSortable: boolean
  navigation: ReturnType<typeof useRowNavigation<HTMLDivElement>>
  onOpenMenu: (button: Element, items: ContextMenuEntry[]) => void
}

/** The matching phrases, as far as the user has scrolled. Dragging reorders them if `isSortable`. */
export const PhraseList = memo(function PhraseList(props: PhraseListProps) {
  const { groups, filter, selection, copiedId, drawnCount, found, defaultCodes, isSortable } = props
  const { store, actions, navigation, onOpenMenu } = props
  const { t } = useI18n()
  const drawn = useMemo(() => found.slice(0, drawnCount), [found, drawnCount])
  const groupNames = useMemo(() => new Map(groups.map(({ id, name }) => [id, name])), [groups])
  // Only these filters can mix groups, so only their rows name the group. Under the others the
  // name would be the same on each row or absent.
  const isMixed = filter.kind === 'all' || filter.kind === 'pinned'

  const openRow = useCallback(
    (phrase: Phrase) => {
      // `send` tells whether the toggle was taken up. If it wasn't, the click was meant to open
      // the phrase, so the editor follows. The toggle must therefore be tried first.
      if (store.send({ type: 'toggle_select_id', id: phrase.id })) return
      store.send({ type: 'open_dialog', dialog: { phase: 'editor', mode: 'single', editing: phrase } })
    },
    [store],
  )
  // Editing from the menu uses `openRow`, the same path as a click on the row. Like `openRow`,
  // this callback keeps its identity while its dependencies do, which lets the memoised row
  // content skip rendering.
  const openRowMenu = useCallback(
    (phrase: Phrase, button: Element) =>
      onOpenMenu(button, buildPhraseMenu(phrase, { ...actions, edit: openRow }, t)),
    [onOpenMenu, actions, openRow, t],
  )

  // The pointer must travel 5 pixels before a drag begins, so a plain click on the handle moves
  // nothing.
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: 5 } }),
    useSensor(SortingKeys, { coordinateGetter: sortableKeyboardCoordinates }),
  )
  // The rule passed here holds if both phrases are pinned or both are not: a pinned phrase over an
  // unpinned one gives false.
  const accessibility = useMemo(
    () => spokenSorting(found, t, (moved, target) => moved.isPinned === target.isPinned),
    [found, t],
  )
  // A ref, because only the key handler reads it: a change needs no rendering and counts from the
  // very next key.
  const isSorting = useRef(false)
  const { listProps } = navigation

  return (
    <>
      <div className="phrases-heads" aria-hidden>
        <span>{t('常用语内容')}</span>
        <span className="phrases-heads__code">{t('输入码')}</span>
        <span className="phrases-heads__actions">{!selection && t('操作')}</span>
      </div>
      <div className="list-screen__body">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: handles the arrow keys for its rows */}
        <div
          className="list-screen__rows"
          {...listProps}
          // While a phrase is being moved by keyboard, the arrow keys move the phrase, not the focus.
          onKeyDown={event => isSorting.current || listProps.onKeyDown(event)}
        >
          <DndContext
            sensors={sensors}
            collisionDetection={closestCenter}
            modifiers={[({ transform }) => ({ ...transform, x: 0 })]}
            accessibility={accessibility}
            onDragStart={() => {
              // From here until the drag ends or is cancelled, the row navigation gets no keys.
              isSorting.current = true
            }}
            onDragCancel={() => {
              // Cancelling must reset the flag as well as dropping does, or the arrow keys would
              // stay dead for the focus.
              isSorting.current = false
            }}
            onDragEnd={({ active, over }) => {
              isSorting.current = false
              // `over` is null if the phrase was dropped on no row, and equals `active` if it came
              // back to its own place. Neither changes the order, so no move is requested. The ids
              // are converted because the drag library also allows numbers.
              if (over && over.id !== active.id) void actions.movePhrase(String(active.id), String(over.id))
            }}
          >
            <SortableContext items={drawn} strategy={verticalListSortingStrategy}>
              <ul aria-label={t('常用语')}>
                {drawn.map(phrase => (
                  <PhraseRow
                    key={phrase.id}
                    phrase={phrase}
                    {...resolveInputCode(phrase, defaultCodes)}
                    groupName={isMixed ? groupNames.get(phrase.groupId ?? '') : undefined}
                    isSelected={selection?.has(phrase.id)}
                    isCopied={copiedId === phrase.id}
                    isSortable={isSortable}
                    onOpen={openRow}
                    onCopy={actions.copy}
                    onMenu={openRowMenu}
                  />
                ))}
              </ul>
            </SortableContext>
          </DndContext>
          {drawn.length < found.length && (
            <ListEnd onReached={() => store.send({ type: 'draw_more', total: found.length })}>
              {t('加载更多…')}
            </ListEnd>
          )}
        </div>
      </div>
    </>
  )
})

interface MenuActions extends Pick<PhrasesActions, 'togglePin' | 'remove'> {
  /**
   * Supplied by the list, since editing opens a dialog through the store.
   */
  edit: (phrase: Phrase) => void
}

/** Returns the entries of a phrase's context menu. */
function buildPhraseMenu(phrase: Phrase, actions: MenuActions, t: Translate): ContextMenuEntry[] {
  // The label and icon of the first entry name what a click will do, not the present state: a
  // pinned phrase offers to be unpinned.
  return [
    {
      label: t(phrase.isPinned ? '取消置顶' : '置顶'),
      icon: phrase.isPinned ? <PinOff /> : <Pin />,
      onClick: () => actions.togglePin(phrase),
    },
    { label: t('编辑'), icon: <Pencil />, onClick: () => actions.edit(phrase) },
    { kind: 'separator' },
    { label: t('删除'), icon: <Trash2 />, danger: true, onClick: () => actions.remove(phrase) },
  ]
}
