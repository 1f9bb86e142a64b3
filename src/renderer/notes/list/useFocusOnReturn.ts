import { useEffect, useEffectEvent, useRef } from 'react'

/** Calls `focus` when the list returns from an open note, since the focused element was part of that. */
export function useFocusOnReturn(focus: () => void): void {
  const hasLeft = useRef(false)
  const returnFocus = useEffectEvent(focus)
  useEffect(() => {
    if (hasLeft.current && document.activeElement === document.body) returnFocus()
    return () => {
      hasLeft.current = true
    }
  }, [])
}
