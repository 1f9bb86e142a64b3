import { type KeyboardEvent, useRef } from 'react'

/** Longer than somebody who is writing pauses between two keys. */
const PAUSE_MS = 1000

/**
 * For the field of a question, which takes the focus by itself: its user may be writing in another window, and goes on
 * for a moment. Until they have paused or clicked here, Enter sends nothing.
 */
export function useDeliberateEnter() {
  /** That of the focus counts as the first: the question may have waited for it. Null once they have paused. */
  const lastKeyAt = useRef<number | null>(undefined)
  return {
    onFocus() {
      if (lastKeyAt.current === undefined) lastKeyAt.current = performance.now()
    },
    onPointerDown() {
      lastKeyAt.current = null
    },
    onKeyDown(event: KeyboardEvent) {
      if (!lastKeyAt.current) return
      const hasPaused = event.timeStamp - lastKeyAt.current > PAUSE_MS
      lastKeyAt.current = hasPaused ? null : event.timeStamp
      if (!hasPaused && event.key === 'Enter') event.preventDefault()
    },
  }
}
