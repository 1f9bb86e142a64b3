/*
 * Draws one menu or submenu from a list of entries, while the parent owns the state: which item is
 * focused, what a choice does, and when a submenu opens. An item is known by its place among the
 * commands, so separators don't count in `focused`, in `onPoint` or in the element ids. The items
 * don't take the keyboard focus here; the menu element names the focused one through
 * `aria-activedescendant`, and a class highlights it.
 */
import { Check, ChevronRight } from 'lucide-react'
import { type RefObject, useLayoutEffect } from 'react'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import type { ContextMenuEntry, ContextMenuItem } from './useContextMenu'
import './ContextMenu.css'

interface ContextMenuListProps {
  listRef: RefObject<HTMLDivElement | null>
  id: string
  label?: string | null
  items: ContextMenuEntry[]
  /** The place of the focused item among the commands, or -1. */
  focused: number
  /** The element that a screen reader speaks, when it isn't the focused item of this list. */
  activeId?: string
  /**
   * A submenu shows no arrows and announces no further menus, even for items that have children.
   */
  isSubmenu?: boolean
  onPoint: (index: number, row: Element) => void
  onLeave?: () => void
  onChoose: (item: ContextMenuItem) => void
}

/**
 * The rows, the scrolling and `aria-activedescendant` have to agree on this id: item 2 of the list
 * `menu` is `menu-2`.
 */
export const itemId = (listId: string, index: number) => `${listId}-${index}`

/** The entries without their separators. */
export function commandsOf(items: ContextMenuEntry[]): ContextMenuItem[] {
  // Keeps the order and the entry objects themselves, which the lookup by identity during
  // rendering relies on.
  return items.filter(entry => entry.kind !== 'separator')
}

export function hasSubmenu(item: ContextMenuItem): boolean {
  // An empty `children` array counts as no submenu.
  return Boolean(item.children?.length)
}

export function ContextMenuList(props: ContextMenuListProps) {
  const { listRef, id, label, items, focused, isSubmenu = false, onPoint, onLeave, onChoose } = props
  const commands = commandsOf(items)
  useLayoutEffect(() => {
    // With -1 nothing is focused, so nothing scrolls. `nearest` leaves the list still when the
    // item is already in view.
    if (focused >= 0) document.getElementById(itemId(id, focused))?.scrollIntoView({ block: 'nearest' })
  }, [id, focused])
  return (
    <div
      ref={listRef}
      id={id}
      className="context-menu"
      role="menu"
      aria-label={label ?? undefined}
      tabIndex={-1}
      aria-activedescendant={props.activeId ?? (focused >= 0 ? itemId(id, focused) : undefined)}
      onMouseDown={event => event.preventDefault()}
      onMouseLeave={onLeave}
      onContextMenu={event => {
        // Keeps the browser's own menu away. The event then goes to the focused item, whichever
        // row was hit; at -1 the lookup gives undefined and nothing is called.
        event.preventDefault()
        commands[focused]?.onContextMenu?.(event)
      }}
    >
      {items.map((entry, position) => {
        // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their places
        if (entry.kind === 'separator') return <hr key={position} className="context-menu__rule" />
        // `position` counts separators and `index` doesn't: in item, separator, item, the last
        // entry has position 2 but index 1.
        const index = commands.indexOf(entry)
        const opensSubmenu = !isSubmenu && hasSubmenu(entry)
        // An unticked item (`checked` false) is still a check box. Only undefined makes this
        // `false`, whose spread adds nothing and leaves the role `menuitem`.
        const ticked = entry.checked !== undefined && {
          role: 'menuitemcheckbox',
          'aria-checked': entry.checked,
        }
        return (
          <PlainButton
            // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their places
            key={position}
            id={itemId(id, index)}
            role="menuitem"
            {...ticked}
            tabIndex={-1}
            aria-disabled={entry.disabled}
            aria-haspopup={opensSubmenu ? 'menu' : undefined}
            className={classNames(
              'context-menu__item',
              index === focused && 'context-menu__item--focused',
              entry.danger && 'context-menu__item--danger',
            )}
            // Not where the pointer only rests while the list scrolls below it.
            onPointerMove={event => onPoint(index, event.currentTarget)}
            onClick={() => onChoose(entry)}
          >
            {entry.icon && <span className="context-menu__icon">{entry.icon}</span>}
            <span className="context-menu__label">{entry.label}</span>
            {entry.checked && <Check size={14} aria-hidden />}
            {opensSubmenu && <ChevronRight size={14} aria-hidden />}
          </PlainButton>
        )
      })}
    </div>
  )
}
