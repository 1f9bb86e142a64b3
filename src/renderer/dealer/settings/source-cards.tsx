/*
 * Draws the two kinds of site cards, both from the name and kind in the registry. They keep no
 * state about the list: a press calls back to the board, which changes the list and draws the site
 * as the other kind of card. Both put `data-card` on their list item, by which the board finds a
 * card to focus it and to measure its place.
 */
import { useSortable } from '@dnd-kit/sortable'
import { CSS } from '@dnd-kit/utilities'
import { GripVertical, Plus, X } from 'lucide-react'
import { useId } from 'react'
import { DEALER_SOURCE_REGISTRY } from '#shared/dealer/sites'
import { type DealerSourceId, MAX_ENABLED_DEALER_SOURCES } from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import { SITE_LOGOS } from './site-logos'

/**
 * The values are translation keys and pass through `t` when drawn.
 */
const KIND_LABELS = { ai: 'AI', search: '搜索' }

function SiteLogo({ id }: { id: DealerSourceId }) {
  return (
    <svg className="source-card__logo" viewBox="0 0 24 24" fill="currentColor" aria-hidden>
      <path d={SITE_LOGOS[id]} />
    </svg>
  )
}

/** The card of an enabled site. Its handle moves it to another place, with the mouse or the keyboard. */
export function EnabledSourceCard({ id, onRemove }: { id: DealerSourceId; onRemove: () => void }) {
  const { t } = useI18n()
  // The layout animation of dnd-kit is off because the board animates cards to their new places
  // itself; both at once would move a card twice. The listeners go on the handle alone, so the
  // rest of the card doesn't start a drag.
  const { setNodeRef, setActivatorNodeRef, attributes, listeners, transform, transition, isDragging } =
    useSortable({ id, animateLayoutChanges: () => false })
  const { name, kind } = DEALER_SOURCE_REGISTRY[id]
  // Both buttons have the same label on every card. Pointing their description at the name tells a
  // screen reader which site is meant; the handle also keeps the description from dnd-kit.
  const nameId = useId()
  return (
    <li
      ref={setNodeRef}
      className="source-card source-card--enabled"
      data-card={id}
      data-dragged={isDragging}
      style={{ transform: CSS.Translate.toString(transform), transition }}
    >
      <IconButton
        ref={setActivatorNodeRef}
        className="source-card__handle"
        label={t('拖拽调整顺序')}
        side="top"
        {...attributes}
        {...listeners}
        aria-roledescription={undefined}
        aria-describedby={`${nameId} ${attributes['aria-describedby']}`}
      >
        <GripVertical />
      </IconButton>
      <IconButton label={t('移出来源')} side="bottom" aria-describedby={nameId} onClick={onRemove}>
        <X />
      </IconButton>
      <SiteLogo id={id} />
      <span id={nameId} className="source-card__name">
        {t(name)}
      </span>
      <span className="source-card__kind">{t(KIND_LABELS[kind])}</span>
    </li>
  )
}

interface AvailableSourceCardProps {
  id: DealerSourceId
  /** True when no further site can be enabled. */
  isDisabled: boolean
  onAdd: () => void
}

export function AvailableSourceCard({ id, isDisabled, onAdd }: AvailableSourceCardProps) {
  const { t } = useI18n()
  const { name, kind } = DEALER_SOURCE_REGISTRY[id]
  // The label says either what a press does or why the button is disabled. Since it replaces the
  // card's text as the accessible name, the site's name is given as the description.
  const label = isDisabled
    ? t('已达上限（最多 {{count}} 个）', { count: MAX_ENABLED_DEALER_SOURCES })
    : t('加入并行搜索')
  return (
    <li data-card={id}>
      <PlainButton
        className="source-card source-card--available"
        aria-label={label}
        aria-description={t(name)}
        title={label}
        disabled={isDisabled}
        onClick={onAdd}
      >
        <SiteLogo id={id} />
        <span className="source-card__name">{t(name)}</span>
        <span className="source-card__kind">{t(KIND_LABELS[kind])}</span>
        <Plus className="source-card__add" aria-hidden />
      </PlainButton>
    </li>
  )
}
