// The HUD's outline, for desktops that can't show a window with clear parts and cut it out instead.
import type { Rectangle } from '#desktop/contract'
import { HUD_PILL_HEIGHT, HUD_SIZE, HUD_TRAY } from '#shared/hud/layout'
import type { HudStatus } from '#shared/hud/status'
import { roundedOutline } from '../base/windows/outline'

export function hudShape(
  windowWidth: number,
  { isWide, visualState }: Pick<HudStatus, 'isWide' | 'visualState'>,
): Rectangle[] {
  const radius = HUD_PILL_HEIGHT / 2
  const width = isWide ? windowWidth : HUD_SIZE.width
  const left = Math.round((windowWidth - width) / 2)
  const pill = roundedOutline(
    { x: left, y: 0, width, height: HUD_PILL_HEIGHT },
    { top: radius, bottom: radius },
  )
  if (visualState !== 'recording') return pill
  return [
    ...pill,
    ...roundedOutline({ ...HUD_TRAY, x: left + HUD_TRAY.x }, { top: 0, bottom: HUD_TRAY.cornerRadius }),
  ]
}
