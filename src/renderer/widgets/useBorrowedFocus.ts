import { type RefObject, useEffect, useState } from 'react'

/**
 * Gives an element the focus for as long as it is shown, so that screen readers follow; without one the caller does
 * that. The result hands it back earlier: to call before something that acts on the focused place, like "Paste".
 */
export function useBorrowedFocus(borrower?: RefObject<HTMLElement | null>): () => void {
  const [lender] = useState(() => document.activeElement as HTMLElement | null)
  useEffect(() => {
    borrower?.current?.focus({ preventScroll: true })
    return () => {
      // Whoever took the focus meanwhile keeps it.
      if (document.activeElement === document.body) lender?.focus({ preventScroll: true })
    }
  }, [borrower, lender])
  return () => lender?.focus({ preventScroll: true })
}
