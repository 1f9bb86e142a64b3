// Computes where menus open to be inside the window: beside the pointer or control, or on its other side.

export interface Size {
  width: number
  height: number
}

export interface Point {
  left: number
  top: number
}

export interface Place extends Point {
  /** A menu that is higher than this scrolls. Without it, the menu can be as high as the window. */
  maxHeight?: number
}

const GAP = 4
const BUTTON_GAP = 6
const MARGIN = 8

/** The position of a menu that begins at `start` or, if there isn't enough room, ends at `end`. */
function fitted(start: number, end: number, length: number, room: number): number {
  return start + length <= room ? start : Math.max(0, end - length)
}

export function placeMenu({ left, top }: Point, menu: Size, window: Size): Point {
  return {
    left: fitted(left, left, menu.width, window.width),
    top: fitted(top, top, menu.height, window.height),
  }
}

/**
 * Places a menu below its button. It opens above only if it doesn't fit below and has more room there. `edge`
 * says which edges of the two are aligned.
 */
export function placeMenuOfButton(
  button: Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>,
  edge: 'left' | 'right',
  menu: Size,
  window: Size,
): Place {
  const left = edge === 'left' ? button.left : button.right - menu.width
  const below = button.bottom + BUTTON_GAP
  const above = button.top - BUTTON_GAP
  const roomBelow = window.height - MARGIN - below
  const roomAbove = above - MARGIN
  const isAbove = menu.height > roomBelow && roomAbove > roomBelow
  return {
    left: Math.max(0, Math.min(left, window.width - MARGIN - menu.width)),
    top: isAbove ? above - Math.min(menu.height, roomAbove) : below,
    maxHeight: isAbove ? roomAbove : roomBelow,
  }
}

export function placeMenuBeside(
  item: Pick<DOMRect, 'left' | 'right' | 'top'>,
  menu: Size,
  window: Size,
): Point {
  return {
    left: fitted(item.right + GAP, item.left - GAP, menu.width, window.width),
    top: fitted(item.top, window.height, menu.height, window.height),
  }
}

const LEAST_HEIGHT = 120
const GREATEST_HEIGHT = 260

/** Places a menu below its control, or above if the options don't fit below and have more room there. */
export function placeSelectMenu(
  control: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>,
  content: Size,
  window: Size,
) {
  const roomBelow = window.height - control.bottom - GAP - MARGIN
  const roomAbove = control.top - GAP - MARGIN
  const isAbove = content.height > roomBelow && roomAbove > roomBelow
  const room = isAbove ? roomAbove : roomBelow
  const maxHeight = Math.min(GREATEST_HEIGHT, Math.max(LEAST_HEIGHT, room))
  const width = Math.max(content.width, control.width)
  return {
    placement: isAbove ? 'above' : 'below',
    top: isAbove ? control.top - GAP - Math.min(content.height, maxHeight) : control.bottom + GAP,
    left: Math.max(0, Math.min(control.left, window.width - width - MARGIN)),
    minWidth: control.width,
    maxHeight,
  }
}
