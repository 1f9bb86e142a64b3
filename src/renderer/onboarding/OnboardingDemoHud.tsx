import type { UserSettings } from '#shared/settings/schema'
import { HudActionBar } from '../hud/HudActionBar'
import { HudWave } from '../hud/HudLevelMeter'
import { HudPill } from '../hud/HudPill'
import { HudSpacer, HudStopMark } from '../hud/HudSides'
import { HudTray } from '../hud/HudTray'
import './OnboardingDemoHud.css'

/** The HUD as it looks while someone speaks, with the user's own keys. It only shows. */
export function OnboardingDemoHud({ settings }: { settings: UserSettings }) {
  return (
    <div className="demo-hud" inert>
      <HudPill visualState="recording" left={<HudStopMark />} right={<HudSpacer />}>
        <HudWave />
      </HudPill>
      <HudTray isActive>
        <HudActionBar settings={settings} />
      </HudTray>
    </div>
  )
}
