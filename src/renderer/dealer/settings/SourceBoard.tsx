/*
 * Shows one stored list of sites as two groups of cards and turns clicks and drags into a new
 * list. Each change goes the same way: a helper from `source-list` computes the list, `store`
 * records where the cards are now and saves it, and the new setting comes back through
 * `useSettings`. After that render, layout effects move the focus and let the cards glide to their
 * new places. The order matters: places must be recorded before the setting changes.
 */
import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import { rectSortingStrategy, SortableContext, sortableKeyboardCoordinates } from '@dnd-kit/sortable'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { DEALER_SOURCE_REGISTRY } from '#shared/dealer/sites'
import {
  type DealerSearchSource,
  type DealerSourceId,
  isDealerBrowserSourceId,
  MAX_ENABLED_DEALER_SOURCES,
} from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsDraft } from '../../base/settings-draft/settings'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SortingKeys } from '../../widgets/sorting-keys'
import { spokenSorting } from '../../widgets/spoken-sorting'
import { useToast } from '../../widgets/toasts'
import { AvailableSourceCard, EnabledSourceCard } from './source-cards'
import { enabledOf, inOrder, isFull, withoutSource, withSource, withSourceMoved } from './source-list'
import { useFlipAnimation } from './useFlipAnimation'
import './SourceBoard.css'

const CARDS = 'settings-group__card--plain'
const MOST = { count: MAX_ENABLED_DEALER_SOURCES }

/** The sites of the parallel search: the enabled ones in order, and below them those that can be added. */
export function SourceBoard({ setting }: { setting: 'dealerSources' | 'dealerBrowserSources' }) {
  const { t } = useI18n()
  const toast = useToast()
  const draft = useSettingsDraft()
  const isForBrowser = setting === 'dealerBrowserSources'
  const stored = useSettings(settings => settings[setting])
  // `inOrder` makes a new array at each call, and the animation runs whenever `sources` is a
  // different array. Without the memo, an unrelated render between recording and the new setting
  // would use up the recorded places.
  const sources = useMemo(
    () => inOrder(isForBrowser ? stored.filter(({ id }) => isDealerBrowserSourceId(id)) : stored),
    [stored, isForBrowser],
  )
  // `sources` is sorted already and filtering keeps its order, so the sortable items match the
  // order in which the cards are drawn, as dnd-kit needs.
  const enabled = enabledOf(sources)
  const available = sources.filter(source => !source.enabled)

  const board = useRef<HTMLDivElement>(null)
  const switchedByKeys = useRef<DealerSourceId>(null)
  // Adding or removing a site by keyboard removes the pressed button: the one that undoes it gets the focus.
  useLayoutEffect(() => {
    // There is no dependency list, so this runs after every render and ends here unless a keyboard
    // switch is pending.
    if (!switchedByKeys.current) return
    // A card of an enabled site has two buttons, and the handle comes first; leaving it out finds
    // the remove button. The other kind of card has just the add button.
    const button = `[data-card=${switchedByKeys.current}] button:not(.source-card__handle)`
    board.current!.querySelector<HTMLElement>(button)!.focus()
    switchedByKeys.current = null
  })
  const rememberPlaces = useFlipAnimation(board, sources)
  // Replaces the whole list under the key named by `setting` and leaves the other list alone.
  const store = (changed: DealerSearchSource[]) => {
    rememberPlaces()
    void draft.editAndSave(settings => ({ ...settings, [setting]: changed }))
  }
  // `:focus-visible` usually matches after keyboard use but not after a mouse click on a button,
  // so a click leaves the focus alone. The id must be noted before saving, as the pressed button
  // is gone afterwards.
  const switchOver = (id: DealerSourceId, changed: DealerSearchSource[]) => {
    if (document.activeElement?.matches(':focus-visible')) switchedByKeys.current = id
    store(changed)
  }
  // At the limit, the list stays unchanged and a message appears. Otherwise the site joins at the
  // end of the enabled ones.
  const add = (id: DealerSourceId) => {
    if (isFull(sources)) toast.show(t('已达上限，最多同时启用 {{count}} 个并行搜索来源', MOST))
    else switchOver(id, withSource(sources, id))
  }
  // `over` is null when the drop has no target. A drop on the card's own place changes nothing, so
  // nothing is saved.
  const finishMove = ({ active, over }: DragEndEvent) => {
    if (!over || over.id === active.id) return
    store(withSourceMoved(sources, active.id as DealerSourceId, over.id as DealerSourceId))
  }

  // The pointer must travel 4 pixels before a drag begins, so a plain press on the handle doesn't
  // start one.
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: 4 } }),
    useSensor(SortingKeys, { coordinateGetter: sortableKeyboardCoordinates }),
  )
  const named = enabled.map(({ id }) => ({ id, text: t(DEALER_SOURCE_REGISTRY[id].name) }))
  const emptyText = isForBrowser
    ? '从下方添加最多 {{count}} 个搜索来源'
    : '从下方添加最多 {{count}} 个搜索或 AI 来源'

  return (
    <div ref={board} className="source-board">
      <SettingsGroup
        title={
          <>
            {t('已启用来源')}{' '}
            <span className="source-board__count">
              {enabled.length} / {MAX_ENABLED_DEALER_SOURCES}
            </span>
          </>
        }
        cardClassName={CARDS}
      >
        {enabled.length === 0 && <p className="source-board__empty">{t(emptyText, MOST)}</p>}
        <DndContext
          sensors={sensors}
          collisionDetection={closestCenter}
          accessibility={spokenSorting(named, t)}
          onDragEnd={finishMove}
        >
          <SortableContext items={enabled} strategy={rectSortingStrategy}>
            <ul className="source-board__enabled">
              {enabled.map(({ id }) => (
                <EnabledSourceCard
                  key={id}
                  id={id}
                  onRemove={() => switchOver(id, withoutSource(sources, id))}
                />
              ))}
            </ul>
          </SortableContext>
        </DndContext>
      </SettingsGroup>
      <SettingsGroup
        title={t('可添加来源')}
        description={isFull(sources) && t('已达来源上限，移除一个来源后可添加。')}
        cardClassName={CARDS}
      >
        <ul className="source-board__available">
          {available.map(({ id }) => (
            <AvailableSourceCard key={id} id={id} isDisabled={isFull(sources)} onAdd={() => add(id)} />
          ))}
        </ul>
      </SettingsGroup>
    </div>
  )
}
