// The HUD's outline, for desktops that can't show a window with clear parts and cut it out instead.
import type { Rectangle } from '#desktop/contract'
import { HUD_PILL_HEIGHT, HUD_SIZE, HUD_TRAY } from '#shared/hud/layout'
import type { HudStatus } from '#shared/hud/status'

export function hudShape(
  windowWidth: number,
  { isWide, visualState }: Pick<HudStatus, 'isWide' | 'visualState'>,
): Rectangle[] {
  const radius = HUD_PILL_HEIGHT / 2
  const width = isWide ? windowWidth : HUD_SIZE.width
  const left = Math.round((windowWidth - width) / 2)
  const pill = rows({ x: left, y: 0, width, height: HUD_PILL_HEIGHT }, radius, radius)
  if (visualState !== 'recording') return pill
  return [...pill, ...rows({ ...HUD_TRAY, x: left + HUD_TRAY.x }, 0, HUD_TRAY.cornerRadius)]
}

/** A rectangle with round corners, line by line. */
function rows({ x, y, width, height }: Rectangle, topRadius: number, bottomRadius: number): Rectangle[] {
  return Array.from({ length: height }, (_, row) => {
    const inset = Math.max(cornerInset(row, topRadius), cornerInset(height - 1 - row, bottomRadius))
    return { x: x + inset, y: y + row, width: width - 2 * inset, height: 1 }
  })
}

/** How far a round corner draws in a line that lies so many lines from the edge. */
function cornerInset(line: number, radius: number): number {
  const rise = radius - line - 0.5
  return rise > 0 ? Math.round(radius - Math.sqrt(radius ** 2 - rise ** 2)) : 0
}
