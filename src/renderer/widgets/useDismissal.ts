import type { RefObject } from 'react'
import { useWindowEvent } from './useWindowEvent'

interface Dismissal {
  onPressOutside: (event: MouseEvent) => void
  onEscape: () => void
}

/**
 * While `isOpen` is true, reports a mouse press outside the elements, and the Escape key. The document and
 * its elements don't get that key press, so Escape closes a menu in a dialog but not the dialog.
 */
export function useDismissal(
  isOpen: boolean,
  elements: RefObject<Element | null>[],
  { onPressOutside, onEscape }: Dismissal,
): void {
  const isInside = (target: Node) => elements.some(({ current }) => current?.contains(target))
  useWindowEvent('mousedown', event => isInside(event.target as Node) || onPressOutside(event), isOpen)
  useWindowEvent(
    'keydown',
    event => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      onEscape()
    },
    isOpen,
  )
}
