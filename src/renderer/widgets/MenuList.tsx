import { Check, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import { ListKeys } from './list-keys'
import { Tooltip } from './Tooltip'
import type { ContextMenuEntry, ContextMenuItem, ContextMenuState } from './useContextMenu'
import './ContextMenu.css'

interface MenuListProps extends Pick<ContextMenuState, 'items' | 'place'> {
  label?: string | null
  /** What gets the focus when the menu opens: the menu, with no item highlighted, or its first item. */
  focus?: 'list' | 'first'
  /** The item whose submenu is open. */
  openItem?: ContextMenuItem
  onFocus?: (element: Element) => void
  onPoint?: (row: HTMLElement, item: ContextMenuItem) => void
  /** Whether the pointer only crosses the items on its way to the open submenu. */
  isPassing?: (event: PointerEvent) => boolean
  /** Called when the user presses the right arrow key on an item, which opens its submenu. */
  onEnter?: (row: HTMLElement, item: ContextMenuItem) => void
  /** Called when the user presses the left arrow key or moves the pointer out of the menu. */
  onLeave?: () => void
  onChoose: (item: ContextMenuItem) => void
}

export function hasSubmenu(
  item: ContextMenuItem,
): item is ContextMenuItem & { children: ContextMenuEntry[] } {
  return Boolean(item.children?.length)
}

/** A menu or a submenu. The item under the pointer gets the focus. */
export function MenuList(props: MenuListProps) {
  const { items, place, label, focus, openItem, onFocus, onPoint, isPassing, onEnter, onLeave, onChoose } =
    props
  const list = useRef<HTMLDivElement>(null)
  const [listKeys] = useState(() => new ListKeys())
  const commands = items.filter(entry => entry.kind === undefined)

  // A layout effect measures the menu and places it before the first paint.
  useLayoutEffect(() => {
    const menu = list.current!
    menu.style.maxHeight = ''
    const size = { width: menu.offsetWidth, height: menu.offsetHeight }
    const { left, top, maxHeight } = place(size, { width: window.innerWidth, height: window.innerHeight })
    menu.style.translate = `${left}px ${top}px`
    if (maxHeight) menu.style.maxHeight = `${maxHeight}px`
    menu.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'nearest' })
    if (focus) (focus === 'first' ? menu.querySelector('button')! : menu).focus({ preventScroll: true })
  }, [place, focus])

  const handleKey = (event: KeyboardEvent) => {
    const rows = [...list.current!.querySelectorAll('button')]
    const labels = commands.map(({ label }) => label)
    const at = rows.indexOf(document.activeElement as HTMLButtonElement)
    const next = listKeys.follow(event, labels, at)
    const item = commands[at]
    if (next !== undefined) rows[next]?.focus()
    else if (event.key === 'ArrowLeft') onLeave?.()
    else if (event.key === 'ArrowRight' && item) onEnter?.(rows[at]!, item)
    // Enter clicks an item that has an `onClick`. On other items it does nothing.
    else if (event.key !== 'Enter' || item?.onClick) return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div
      ref={list}
      className="floating-panel context-menu"
      role="menu"
      aria-label={label ?? undefined}
      tabIndex={-1}
      onKeyDown={handleKey}
      onFocus={({ target }) => onFocus?.(target)}
      onMouseDown={event => event.preventDefault()}
      onMouseLeave={onLeave}
      onContextMenu={event => event.preventDefault()}
    >
      {items.map((entry, position) => (
        <MenuEntry
          // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their order
          key={position}
          entry={entry}
          opensSubmenu={Boolean(onEnter)}
          isOpen={entry === openItem}
          onPoint={onPoint}
          isPassing={isPassing}
          onChoose={onChoose}
        />
      ))}
    </div>
  )
}

interface MenuEntryProps extends Pick<MenuListProps, 'onPoint' | 'isPassing' | 'onChoose'> {
  entry: ContextMenuEntry
  opensSubmenu: boolean
  isOpen: boolean
}

function MenuEntry({ entry, opensSubmenu, isOpen, onPoint, isPassing, onChoose }: MenuEntryProps) {
  if (entry.kind === 'separator') return <hr className="context-menu__rule" />
  if (entry.kind === 'text') return entry.content
  const { label, icon, checked, disabled, hint, danger, onContextMenu } = entry
  const isParent = opensSubmenu && hasSubmenu(entry)
  const row = (
    <PlainButton
      role={checked === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={checked}
      tabIndex={-1}
      aria-disabled={disabled}
      aria-haspopup={isParent ? 'menu' : undefined}
      aria-expanded={isParent ? isOpen : undefined}
      className={classNames('context-menu__item', danger && 'context-menu__item--danger')}
      // Not `onPointerEnter`: when the keyboard scrolls the list, a resting pointer must not move the focus.
      onPointerMove={event => {
        if (isPassing?.(event)) return
        const row = event.currentTarget
        row.focus({ preventScroll: true })
        onPoint?.(row, entry)
      }}
      onClick={() => disabled || onChoose(entry)}
      onContextMenu={onContextMenu}
    >
      {icon && <span className="context-menu__icon">{icon}</span>}
      <span className="context-menu__label">{label}</span>
      {checked && <Check size={14} aria-hidden />}
      {isParent && <ChevronRight size={14} aria-hidden />}
    </PlainButton>
  )
  return hint ? (
    <Tooltip content={hint} side="left">
      {row}
    </Tooltip>
  ) : (
    row
  )
}
