import { useEffect, useEffectEvent, useRef } from 'react'

/** Where the focus goes when the list comes back from behind an open note, which took it along. */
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
