import type { UserSettings } from '#shared/settings/schema'
import { HudStopMark } from '../hud/HudSides'
import { StillHud } from '../hud/StillHud'
import './OnboardingDemoHud.css'

/** The HUD of someone who speaks. */
export function OnboardingDemoHud({ settings }: { settings: UserSettings }) {
  return (
    <div className="demo-hud" inert>
      <StillHud settings={settings} left={<HudStopMark />} />
    </div>
  )
}
