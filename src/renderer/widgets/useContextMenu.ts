import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { useIsViewShown } from '../base/view-state'
import { type Place, placeMenu, placeMenuBeside, placeMenuOfButton, type Size } from './menu-placement'

export interface ContextMenuSeparator {
  kind: 'separator'
}

/** An entry that only shows content and can't be clicked. */
export interface ContextMenuText {
  kind: 'text'
  content: ReactNode
}

export interface ContextMenuItem {
  kind?: undefined
  label: string
  icon?: ReactNode
  onClick?: () => void
  disabled?: boolean
  /** Text of the item's tooltip, for example why the item is disabled. */
  hint?: string
  danger?: boolean
  /** For an item that is one of several alternatives: whether it is the current one. */
  checked?: boolean
  /** Keeps the menu open after a click, for an item that shows its result in the menu. */
  staysOpen?: boolean
  /** The entries of a submenu. They can't have submenus of their own. */
  children?: ContextMenuEntry[]
  /** Called on a right click and on the menu key. It may replace this menu by another one. */
  onContextMenu?: (event: MouseEvent) => void
}

export type ContextMenuEntry = ContextMenuSeparator | ContextMenuText | ContextMenuItem

/** The entries of the open menu, and how it is placed. */
export interface ContextMenuState {
  items: ContextMenuEntry[]
  place: (menu: Size, window: Size) => Place
  /** The button that opened the menu. Clicking it again closes the menu. */
  opener?: Element
}

export function useContextMenu() {
  const [state, setState] = useState<ContextMenuState | null>(null)
  // The menu's functions stay the same across renders, so that memoised rows don't render again.
  const [controls] = useState(() => {
    /** Makes a function that opens a menu at a button, or closes it if that button has already opened it. */
    const openerOf =
      (place: (button: DOMRect, menu: Size, window: Size) => Place) =>
      (opener: Element, items: ContextMenuEntry[]) => {
        const button = opener.getBoundingClientRect()
        const menu = { items, opener, place: place.bind(null, button) }
        setState(open => (open?.opener === opener ? null : menu))
      }
    return {
      open(event: MouseEvent, items: ContextMenuEntry[]) {
        event.preventDefault()
        event.stopPropagation()
        const pointer = { left: event.clientX, top: event.clientY }
        setState({ items, place: placeMenu.bind(null, pointer) })
      },
      openFromElement: openerOf(({ right, bottom }, ...sizes) =>
        placeMenu({ left: right, top: bottom + 6 }, ...sizes),
      ),
      /** Opens a menu below a button, aligned with its left edge. */
      openBelow: openerOf((button, ...sizes) => placeMenuOfButton(button, 'left', ...sizes)),
      /** Opens a menu below a button, aligned with its right edge: for the end of a row or header. */
      openAtRight: openerOf((button, ...sizes) => placeMenuOfButton(button, 'right', ...sizes)),
      /** Opens a menu to the right of a button: for buttons in a column. */
      openBeside: openerOf(placeMenuBeside),
      close: () => setState(null),
    }
  })
  // Closes the menu when another view is shown.
  const isShown = useIsViewShown()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of `isShown` closes the menu
  useEffect(() => controls.close, [controls, isShown])
  return { state, ...controls }
}
