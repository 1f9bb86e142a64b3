import { type MouseEvent, type ReactNode, useState } from 'react'

export interface ContextMenuSeparator {
  kind: 'separator'
}

export interface ContextMenuItem {
  kind?: undefined
  label: string
  icon?: ReactNode
  onClick?: () => void
  disabled?: boolean
  danger?: boolean
  checked?: boolean
  /** A submenu. Its own entries open no further ones. */
  children?: ContextMenuEntry[]
  /** The right button, or the menu key. It may open another menu in place of this one. */
  onContextMenu?: (event: MouseEvent) => void
}

export type ContextMenuEntry = ContextMenuSeparator | ContextMenuItem

/** What is open, and where in the window. */
export interface ContextMenuState {
  x: number
  y: number
  items: ContextMenuEntry[]
  /** The button that has opened it closes it, too. */
  opener?: Element
  /** Whether it hangs from the right edge of its opener instead. */
  alignsRight?: boolean
}

export function useContextMenu() {
  const [state, setState] = useState<ContextMenuState | null>(null)
  // The same functions at each drawing, for rows that are drawn again only when they have changed.
  const [controls] = useState(() => {
    const toggle = (menu: ContextMenuState & { opener: Element }) =>
      setState(open => (open?.opener === menu.opener ? null : menu))
    return {
      open(event: MouseEvent, items: ContextMenuEntry[]) {
        event.preventDefault()
        event.stopPropagation()
        setState({ x: event.clientX, y: event.clientY, items })
      },
      openFromElement(element: Element, items: ContextMenuEntry[]) {
        const { right, bottom } = element.getBoundingClientRect()
        toggle({ x: right, y: bottom + 6, items, opener: element })
      },
      /** As the choices of a button. */
      openBelow(button: Element, items: ContextMenuEntry[]) {
        const { left, bottom } = button.getBoundingClientRect()
        toggle({ x: Math.max(8, left), y: bottom + 4, items, opener: button })
      },
      /** Where there is no room to the right, at the end of a row or of a header. */
      openAtRight(button: Element, items: ContextMenuEntry[]) {
        const { right, bottom } = button.getBoundingClientRect()
        toggle({ x: right, y: bottom, items, opener: button, alignsRight: true })
      },
      close: () => setState(null),
    }
  })
  return { state, ...controls }
}
