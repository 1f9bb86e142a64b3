import { type RefObject, useLayoutEffect, useRef } from 'react'

const GLIDE_MS = 320
const EASING = 'cubic-bezier(0.22, 1, 0.36, 1)'
/** If the card that moves farthest moves up this many pixels or more, it is scrolled into view. */
const FAR_UP_PX = 40

/**
 * Animates the cards of a board (elements with `data-card`) from their old to their new places. Call the
 * returned function just before the order changes, so that a dragged card starts where it was dropped.
 */
export function useFlipAnimation(board: RefObject<HTMLElement | null>, order: unknown): () => void {
  const placesBefore = useRef<Map<string, Place> | null>(null)
  const glides = useRef<Animation[]>([])

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the order has changed
  useLayoutEffect(() => {
    const before = placesBefore.current
    placesBefore.current = null
    if (!before || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    for (const glide of glides.current) glide.cancel()
    const moves = [...placesOf(board.current!)].flatMap(([id, { card, x, y }]) => {
      const from = before.get(id)
      const way = from && { x: from.x - x, y: from.y - y }
      return way && Math.hypot(way.x, way.y) >= 0.5 ? [{ card, way }] : []
    })
    const length = ({ way }: (typeof moves)[number]) => Math.hypot(way.x, way.y)
    const farthest = moves.toSorted((a, b) => length(b) - length(a))[0]
    // Scrolls before the animation begins, since that first moves the card back to its old place.
    if (farthest && farthest.way.y >= FAR_UP_PX) {
      farthest.card.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
    }
    glides.current = moves.map(({ card, way }) =>
      card.animate(
        { translate: [`${way.x}px ${way.y}px`, '0px 0px'] },
        { duration: GLIDE_MS, easing: EASING },
      ),
    )
  }, [order])

  return () => {
    placesBefore.current = placesOf(board.current!)
  }
}

interface Place {
  card: HTMLElement
  x: number
  y: number
}

/** The current places of the cards, relative to the board. */
function placesOf(board: HTMLElement): Map<string, Place> {
  const { left, top } = board.getBoundingClientRect()
  return new Map(
    [...board.querySelectorAll<HTMLElement>('[data-card]')].map(card => {
      const place = card.getBoundingClientRect()
      return [card.dataset.card!, { card, x: place.left - left, y: place.top - top }]
    }),
  )
}
