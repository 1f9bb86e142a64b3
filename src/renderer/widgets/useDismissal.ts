import type { RefObject } from 'react'
import { useWindowEvent } from './useWindowEvent'

interface Dismissal {
  onPressOutside: (event: MouseEvent) => void
  onEscape: () => void
}

/**
 * While something is open: tells of a mouse press outside its elements, and of the Escape key. The key goes no
 * further, so that a menu in a dialog closes alone.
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
