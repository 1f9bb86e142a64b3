import type { Rectangle, Size } from '../contract'

/** How far the desktop's frame reaches beyond the page on each side. */
export interface FrameMargins {
  left: number
  right: number
  top: number
  bottom: number
}

export const NO_MARGINS: FrameMargins = { left: 0, right: 0, top: 0, bottom: 0 }

export function withFrame({ width, height }: Size, { left, right, top, bottom }: FrameMargins): Size {
  return { width: width + left + right, height: height + top + bottom }
}

export function withoutFrame({ width, height }: Size, { left, right, top, bottom }: FrameMargins): Size {
  return { width: Math.max(1, width - left - right), height: Math.max(1, height - top - bottom) }
}

/** Returns the position and size of the page in a window with these bounds. */
export function pageBounds({ bounds, margins }: { bounds: Rectangle; margins: FrameMargins }): Rectangle {
  return { x: bounds.x + margins.left, y: bounds.y + margins.top, ...withoutFrame(bounds, margins) }
}
