// The HUD's outline, for desktops that can't show a window with clear parts and cut it out instead.
import type { Rectangle, Size } from '#desktop/contract'
import { HUD_PILL_HEIGHT, HUD_TRAY } from '#shared/hud-layout'

export function hudShape({ width }: Size, showsTray: boolean): Rectangle[] {
  const radius = HUD_PILL_HEIGHT / 2
  const pill = rows({ x: 0, y: 0, width, height: HUD_PILL_HEIGHT }, radius, radius)
  return showsTray ? [...pill, ...rows(HUD_TRAY, 0, HUD_TRAY.cornerRadius)] : pill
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
