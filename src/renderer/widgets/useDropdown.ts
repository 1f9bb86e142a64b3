import { useRef, useState } from 'react'
import { useDismissal } from './useDismissal'

/** The state of a menu that opens below its button. The container holds both, the button first. */
export function useDropdown<Container extends HTMLElement = HTMLDivElement>() {
  const [open, setOpen] = useState(false)
  const containerRef = useRef<Container>(null)
  const close = () => {
    const container = containerRef.current
    // The focused element of the menu is about to be removed: the button takes the focus.
    if (container?.contains(document.activeElement)) container.querySelector('button')?.focus()
    setOpen(false)
  }
  useDismissal(open, [containerRef], { onPressOutside: close, onEscape: close })
  return { open, toggle: () => setOpen(isOpen => !isOpen), close, containerRef }
}
