import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import type { AgentTurn } from './turns'

const MARGIN = 12
/** The user counts as being at the end within this many pixels of it: a new line may have just arrived. */
const CLOSE_TO_END = 48

/**
 * Scrolls the conversation while text arrives, so that the newest is visible. An answer that is longer than
 * the view stops with its first line at the top, so that it can be read from there. Once the user scrolls to
 * the end, the view follows the end.
 */
export function useReadingPosition(
  thread: RefObject<HTMLElement | null>,
  turns: readonly AgentTurn[],
  streamDeltas: ReadonlyMap<string, string>,
): void {
  /**
   * What the view follows: the last answer's beginning, or the end. `null` after the user has scrolled
   * elsewhere or expanded a section.
   */
  const followed = useRef<'answer' | 'end' | null>('answer')
  const ownPosition = useRef(0)
  const size = useRef('')
  const follow = useCallback(() => {
    const view = thread.current!
    size.current = sizeOf(view)
    if (!followed.current) return
    const end = view.scrollHeight - view.clientHeight
    const answer = view.querySelector<HTMLElement>('.agent-turn:last-child > .agent-answer')
    const isRead = followed.current === 'answer' && answer
    view.scrollTop = isRead ? Math.min(end, answer.offsetTop - MARGIN) : end
    ownPosition.current = view.scrollTop
  }, [thread])

  const shownTurnId = useRef<string>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new text moves the end of the conversation
  useLayoutEffect(() => {
    const lastTurnId = turns.at(-1)?.id
    // Only a new turn makes the view follow its answer: this effect also runs when new text arrives.
    if (lastTurnId !== shownTurnId.current) followed.current = 'answer'
    shownTurnId.current = lastTurnId
    follow()
  }, [turns, streamDeltas, follow])

  useEffect(() => {
    const view = thread.current!
    const noteScroll = () => {
      // Ignores scrolling that the user didn't cause: that of `follow`, and that of a resized window, where
      // lines wrap differently. In a resized window, this event comes before the resize observer reports the
      // new size.
      if (Math.abs(view.scrollTop - ownPosition.current) <= 1 || sizeOf(view) !== size.current) return
      const isAtEnd = view.scrollHeight - view.clientHeight - view.scrollTop < CLOSE_TO_END
      followed.current = isAtEnd ? 'end' : null
    }
    // When the user expands a section to read it, the view no longer scrolls to arriving text.
    const noteClick = ({ target }: Event) => {
      if ((target as Element).closest('[aria-expanded]')) followed.current = null
    }
    view.addEventListener('scroll', noteScroll, { passive: true })
    view.addEventListener('click', noteClick)
    // Scrolls again when the view gets smaller, as when a question or a long draft appears below it.
    const resizes = new ResizeObserver(follow)
    resizes.observe(view)
    return () => {
      view.removeEventListener('scroll', noteScroll)
      view.removeEventListener('click', noteClick)
      resizes.disconnect()
    }
  }, [thread, follow])
}

const sizeOf = ({ clientWidth, clientHeight }: HTMLElement) => `${clientWidth} ${clientHeight}`
