import { type RefObject, useRef } from 'react'
import { useWindowEvent } from '../../widgets/useWindowEvent'

/** Time without a keystroke after which the user counts as having stopped typing. */
const PAUSE_MS = 1000

/**
 * Calls `onKey` for keys that are meant to answer a question of the agent. A new question takes the focus by
 * itself, and the user may still be typing for another field or window. So keys are ignored until the user
 * has paused, or has clicked in this window.
 */
export function useAnswerKeys(question: RefObject<HTMLElement | null>, onKey: (key: string) => void): void {
  /**
   * When the user last pressed a key, or when the question appeared or its window got the focus. `null` after
   * a pause or click.
   */
  const lastKeyAt = useRef<number | null>(performance.now())
  useWindowEvent('focus', ({ target, timeStamp }) => {
    // Measures the pause in typing from the window's focus on: the question may have appeared long before.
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
