export interface Point {
  left: number
  top: number
}

export interface Size {
  width: number
  height: number
}

/** At the pointer, and to its other side where the window ends. */
export function placeMenu(pointer: Point, menu: Size, window: Size): Point {
  return {
    left: fitted(pointer.left, menu.width, window.width),
    top: fitted(pointer.top, menu.height, window.height),
  }
}

function fitted(start: number, length: number, room: number): number {
  return start + length <= room ? start : Math.max(0, start - length)
}

type ButtonEdges = Pick<DOMRect, 'top' | 'bottom' | 'right'>

const BUTTON_GAP = 4
const WINDOW_MARGIN = 8

/** Below its button, or above it where the window ends; their right edges stand in one line. */
export function placeMenuOfButton(button: ButtonEdges, menu: Size, window: Size): Point {
  const below = button.bottom + BUTTON_GAP
  const isRoomBelow = below + menu.height + WINDOW_MARGIN <= window.height
  return {
    left: Math.min(button.right, window.width - WINDOW_MARGIN) - menu.width,
    top: isRoomBelow ? below : Math.max(0, button.top - BUTTON_GAP - menu.height),
  }
}

type ItemEdges = Pick<DOMRect, 'left' | 'right' | 'top'>

const SUBMENU_GAP = 4

/** Beside its item. */
export function placeSubmenu(item: ItemEdges, menu: Size, window: Size): Point {
  const right = item.right + SUBMENU_GAP
  return {
    left: right + menu.width <= window.width ? right : Math.max(0, item.left - menu.width - SUBMENU_GAP),
    top: item.top + menu.height <= window.height ? item.top : Math.max(0, window.height - menu.height),
  }
}
