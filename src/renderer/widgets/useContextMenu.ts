import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { useIsViewShown } from '../base/view-state'
import { type Place, placeMenu, placeMenuBeside, placeMenuOfButton, type Size } from './menu-placement'

export interface ContextMenuSeparator {
  kind: 'separator'
}

/** What the menu only tells. */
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
  /** Such as why it is disabled. */
  hint?: string
  danger?: boolean
  /** Whether it holds, of a few that can't hold together. */
  checked?: boolean
  /** For what tells in the menu itself that it is done. */
  staysOpen?: boolean
  /** A submenu. Its own entries open no further ones. */
  children?: ContextMenuEntry[]
  /** The right button, or the menu key. It may open another menu in place of this one. */
  onContextMenu?: (event: MouseEvent) => void
}

export type ContextMenuEntry = ContextMenuSeparator | ContextMenuText | ContextMenuItem

/** What is open, and where. */
export interface ContextMenuState {
  items: ContextMenuEntry[]
  place: (menu: Size, window: Size) => Place
  /** The button that has opened it closes it, too. */
  opener?: Element
}

export function useContextMenu() {
  const [state, setState] = useState<ContextMenuState | null>(null)
  // The same functions at each drawing, for rows that are drawn again only when they have changed.
  const [controls] = useState(() => {
    /** Pressed again, the button closes its menu. */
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
      /** As the choices of a button. */
      openBelow: openerOf((button, ...sizes) => placeMenuOfButton(button, 'left', ...sizes)),
      /** Where there is no room to the right, at the end of a row or of a header. */
      openAtRight: openerOf((button, ...sizes) => placeMenuOfButton(button, 'right', ...sizes)),
      /** Where the buttons stand below each other. */
      openBeside: openerOf(placeMenuBeside),
      close: () => setState(null),
    }
  })
  // An open menu goes with its view.
  const isShown = useIsViewShown()
  // biome-ignore lint/correctness/useExhaustiveDependencies: when another view is shown
  useEffect(() => controls.close, [controls, isShown])
  return { state, ...controls }
}
