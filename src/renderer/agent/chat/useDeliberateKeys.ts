import { type RefObject, useRef } from 'react'
import { useWindowEvent } from '../../widgets/useWindowEvent'

/** Longer than somebody who is writing pauses between two keys. */
const PAUSE_MS = 1000

/**
 * Hears the keys that are meant for a question. It takes the focus by itself: its user may be writing in another window,
 * and goes on for a moment. Until they have paused or clicked here, no key answers it.
 */
export function useDeliberateKeys(
  question: RefObject<HTMLElement | null>,
  onKey: (key: string) => void,
): void {
  /** The question itself counts as the first. Null once they have paused. */
  const lastKeyAt = useRef<number | null>(performance.now())
  useWindowEvent('focus', ({ target, timeStamp }) => {
    // It may have waited for the focus.
    if (target === window && lastKeyAt.current !== null) lastKeyAt.current = timeStamp
  })
  useWindowEvent('pointerdown', () => {
    lastKeyAt.current = null
  })
  useWindowEvent('keydown', event => {
    const target = event.target as Element
    if (lastKeyAt.current !== null) {
      const hasPaused = event.timeStamp - lastKeyAt.current > PAUSE_MS
      lastKeyAt.current = hasPaused ? null : event.timeStamp
      if (!hasPaused) {
        const isAnswer = event.key === 'Enter' || (event.key === ' ' && !isWritten(target))
        if (isAnswer && question.current?.contains(target)) event.preventDefault()
        return
      }
    }
    const isShortcut = event.ctrlKey || event.altKey || event.metaKey
    if (!event.repeat && !isShortcut && !isWritten(target)) onKey(event.key)
  })
}

const isWritten = (target: Element) => target.matches?.('input, textarea')
