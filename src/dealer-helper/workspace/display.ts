// The display that the workspace fills: the one with its window, or with the pointer before there is a window.
import type { Display } from '#desktop/contract'
import type { Rectangle } from '#shared/geometry'
import { getDesktop } from '../../main/base/desktop'
import type { DealerWindowManager } from './window-manager'

/** Returns the area of the workspace's display without the bars of the desktop. */
export function resolveWorkspaceWorkArea({ shellWindow }: DealerWindowManager): Rectangle {
  const bounds = shellWindow && !shellWindow.isDestroyed() ? shellWindow.bounds() : null
  return displayOf(bounds).workArea
}

/** Returns how many pixels of the display one pixel of a page takes. */
export function resolveWorkspaceDisplayScaleFactor({ layout, shellWindow }: DealerWindowManager): number {
  const { scaleFactor } = displayOf(layout?.bounds ?? shellWindow?.bounds() ?? null)
  return Number.isFinite(scaleFactor) && scaleFactor > 0 ? scaleFactor : 1
}

function displayOf(bounds: Rectangle | null): Display {
  const { screen } = getDesktop()
  if (!bounds) return screen.displayNearest(screen.cursorPoint())
  const { x, y, width, height } = bounds
  const shares = screen.displays().map(display => ({ display, share: sharedArea(display.bounds, bounds) }))
  const best = shares.reduce((one, other) => (other.share > one.share ? other : one), shares[0]!)
  return best.share ? best.display : screen.displayNearest({ x: x + width / 2, y: y + height / 2 })
}

function sharedArea(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y)
  return Math.max(0, width) * Math.max(0, height)
}
