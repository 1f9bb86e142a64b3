import { useRef, useState } from 'react'
import { useDismissal } from './useDismissal'

/** The state of a menu that hangs below its button; both stand in the container. */
export function useDropdown<Container extends HTMLElement = HTMLDivElement>() {
  const [open, setOpen] = useState(false)
  const containerRef = useRef<Container>(null)
  const close = () => {
    const container = containerRef.current
    // What has the focus in the menu goes with it: the keyboard goes on at the button.
    if (container?.contains(document.activeElement)) container.querySelector('button')!.focus()
    setOpen(false)
  }
  useDismissal(open, [containerRef], { onPressOutside: close, onEscape: close })
  return { open, toggle: () => setOpen(isOpen => !isOpen), close, containerRef }
}
