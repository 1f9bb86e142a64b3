// The outline of the HUD. Linux desktops may not support transparent windows, so there the window is cut to
// this shape.
import type { RoundedRectangle } from '#desktop/contract'
import { HUD_PILL_HEIGHT, HUD_SIZE, HUD_TRAY } from '#shared/hud/layout'
import type { HudStatus } from '#shared/hud/status'

export function hudShape(
  windowWidth: number,
  { isWide, visualState }: Pick<HudStatus, 'isWide' | 'visualState'>,
): RoundedRectangle[] {
  const width = isWide ? windowWidth : HUD_SIZE.width
  const left = Math.round((windowWidth - width) / 2)
  const round = HUD_PILL_HEIGHT / 2
  const pill = { x: left, y: 0, width, height: HUD_PILL_HEIGHT, radius: { top: round, bottom: round } }
  const tray = { ...HUD_TRAY, x: left + HUD_TRAY.x, radius: { top: 0, bottom: HUD_TRAY.cornerRadius } }
  return visualState === 'recording' ? [pill, tray] : [pill]
}
