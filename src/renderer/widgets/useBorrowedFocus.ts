import { type RefObject, useEffect, useState } from 'react'

/**
 * Gives an element the keyboard focus while it is mounted, so that screen readers follow, and returns the
 * focus afterwards. Without an element, the caller moves the focus itself. The function that this hook
 * returns gives the focus back early: call it before an action that needs the previous focus, like "Paste".
 */
export function useBorrowedFocus(element?: RefObject<HTMLElement | null>): () => void {
  const [previousFocus] = useState(() => document.activeElement as HTMLElement | null)
  useEffect(() => {
    element?.current?.focus({ preventScroll: true })
    return () => {
      // Returns the focus, unless it has moved elsewhere meanwhile.
      if (document.activeElement === document.body) previousFocus?.focus({ preventScroll: true })
    }
  }, [element, previousFocus])
  return () => previousFocus?.focus({ preventScroll: true })
}
