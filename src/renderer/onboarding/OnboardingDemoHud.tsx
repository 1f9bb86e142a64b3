import { useSettings } from '../base/settings-draft/settings'
import { StillHud } from '../widgets/hud/StillHud'
import './OnboardingDemoHud.css'

/** The HUD of someone who speaks. */
export function OnboardingDemoHud() {
  return (
    <div className="demo-hud" inert>
      <StillHud settings={useSettings(settings => settings)} />
    </div>
  )
}
