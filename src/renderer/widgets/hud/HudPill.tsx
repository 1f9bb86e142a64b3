import type { ReactNode } from 'react'
import type { HudVisualState } from '#shared/hud/status'
import type { UserSettings } from '#shared/settings/schema'
import { HudFrostOverlay, type HudFrostOverlayProps } from './HudFrostOverlay'
import { HudSnowfall } from './HudSnowfall'
import './HudPill.css'
import './winter-frost.css'

interface HudPillProps {
  visualState: HudVisualState
  theme?: UserSettings['hudTheme']
  /** True while the user can only wait, for example for the text. */
  isBusy?: boolean
  isWide?: boolean
  isPhone?: boolean
  frost?: HudFrostOverlayProps
  left?: ReactNode
  right?: ReactNode
  children: ReactNode
}

/** The pill of the HUD, both for the HUD itself and for previews of it. */
export function HudPill(props: HudPillProps) {
  const { visualState, theme = 'classic', isBusy, isWide, isPhone, frost, left, right, children } = props
  const isFrosty = theme === 'winter-frost'
  return (
    <div
      className="hud-pill"
      data-state={visualState}
      data-hud-theme={theme}
      data-busy={isBusy || undefined}
      data-wide={isWide || undefined}
      data-phone={isPhone || undefined}
    >
      <div className="hud-pill__glow" aria-hidden>
        <i />
        <i />
        <i />
        <i />
      </div>
      {isFrosty && <HudFrostOverlay {...frost} />}
      {isFrosty && visualState !== 'error' && <HudSnowfall />}
      {left}
      <div className="hud-pill__centre">{children}</div>
      {right}
    </div>
  )
}
