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
}

export function useContextMenu() {
  const [state, setState] = useState<ContextMenuState | null>(null)
  // The same functions at each drawing, for rows that are drawn again only when they have changed.
  const [controls] = useState(() => ({
    open(event: MouseEvent, items: ContextMenuEntry[]) {
      event.preventDefault()
      event.stopPropagation()
      setState({ x: event.clientX, y: event.clientY, items })
    },
    openFromElement(element: Element, items: ContextMenuEntry[]) {
      const { right, bottom } = element.getBoundingClientRect()
      setState({ x: right, y: bottom + 6, items })
    },
    /** As the choices of a button. */
    openBelow(button: Element, items: ContextMenuEntry[]) {
      const { left, bottom } = button.getBoundingClientRect()
      setState({ x: Math.max(8, left), y: bottom + 4, items })
    },
    close: () => setState(null),
  }))
  return { state, ...controls }
}
