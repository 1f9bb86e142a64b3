/*
 * Works out on which side of its control the menu of a select opens, and how high it may be. The
 * room above and below decides the side, then the height is kept between two limits.
 */
import type { Size } from './context-menu-placement'

const GAP = 4
const MARGIN = 8
const LEAST_HEIGHT = 120
const GREATEST_HEIGHT = 260

export interface SelectMenuPosition {
  placement: 'above' | 'below'
  top: number
  left: number
  minWidth: number
  maxHeight: number
}

type ControlEdges = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'width'>

/** Below its control, unless the options don't fit there and find more room above. */
export function placeSelectMenu(control: ControlEdges, content: Size, window: Size): SelectMenuPosition {
  const roomBelow = window.height - control.bottom - GAP - MARGIN
  const roomAbove = control.top - GAP - MARGIN
  const width = Math.max(content.width, control.width)
  const left = Math.max(0, Math.min(control.left, window.width - width - MARGIN))
  const across = { left, minWidth: control.width }

  if (content.height > roomBelow && roomAbove > roomBelow) {
    const maxHeight = clampHeight(roomAbove)
    // A menu lower than its limit still ends 4 pixels above the control: at 560 with 200 pixels of
    // content, it begins at 356.
    const top = control.top - Math.min(content.height, maxHeight) - GAP
    return { placement: 'above', top, maxHeight, ...across }
  }
  return { placement: 'below', top: control.bottom + GAP, maxHeight: clampHeight(roomBelow), ...across }
}

/**
 * A room of 50 gives 120, and one of 400 gives 260.
 */
function clampHeight(room: number): number {
  return Math.min(GREATEST_HEIGHT, Math.max(LEAST_HEIGHT, room))
}
