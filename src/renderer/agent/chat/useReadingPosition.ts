import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import type { AgentTurn } from './turns'

const MARGIN = 12
/** While the user gets there, another line may arrive. */
const CLOSE_TO_END = 48

/**
 * Keeps the newest in sight while it arrives. An answer that is longer than the view stands still with its first line
 * at the top, so that it can be read from there; whoever scrolls to its end goes along with it.
 */
export function useReadingPosition(
  thread: RefObject<HTMLElement | null>,
  turns: readonly AgentTurn[],
  streamDeltas: ReadonlyMap<string, string>,
): void {
  /** Nothing, once the user has gone to some other place. */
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: what arrives moves the end
  useLayoutEffect(() => {
    const lastTurnId = turns.at(-1)?.id
    // A window that was folded shows the same turn in the same place.
    if (lastTurnId !== shownTurnId.current) followed.current = 'answer'
    shownTurnId.current = lastTurnId
    follow()
  }, [turns, streamDeltas, follow])

  useEffect(() => {
    const view = thread.current!
    const noteScroll = () => {
      // Lines that are broken anew move the text too, before anybody hears of the new size.
      if (Math.abs(view.scrollTop - ownPosition.current) <= 1 || sizeOf(view) !== size.current) return
      const isAtEnd = view.scrollHeight - view.clientHeight - view.scrollTop < CLOSE_TO_END
      followed.current = isAtEnd ? 'end' : null
    }
    // Who unfolds something is about to read it.
    const noteClick = ({ target }: Event) => {
      if ((target as Element).closest('[aria-expanded]')) followed.current = null
    }
    view.addEventListener('scroll', noteScroll, { passive: true })
    view.addEventListener('click', noteClick)
    // A question or a long draft takes some of its height.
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
