import type { Editor } from '@tiptap/core'

const LOWEST_SHARE = 0.4
const ROOM_ABOVE = 80

/** Scrolls the selection up when it is low on the page, to make room for what will be shown below it. */
export function showSelectionHigher({ view, state }: Editor): void {
  const { from, empty } = state.selection
  const body = view.dom.closest('.hv__detail-body')
  if (empty || !body) return
  const { top, height } = body.getBoundingClientRect()
  const distance = view.coordsAtPos(from).top - top
  if (distance > height * LOWEST_SHARE) body.scrollBy({ top: distance - ROOM_ABOVE, behavior: 'smooth' })
}
