import type { ReactNode } from 'react'
import type { HotkeySettings } from '#shared/hotkeys/action-hotkeys'
import { HudActionBar } from './HudActionBar'
import { HudPill } from './HudPill'
import { HudSpacer } from './HudSides'
import { HudTray } from './HudTray'
import { HudWave } from './HudWave'

interface StillHudProps {
  settings: HotkeySettings
  /** What stands where a dictation is given up. */
  left: ReactNode
}

/** The HUD as it looks while someone speaks, with the user's own keys. It only shows. */
export function StillHud({ settings, left }: StillHudProps) {
  return (
    <>
      <HudPill visualState="recording" left={left} right={<HudSpacer />}>
        <HudWave />
      </HudPill>
      <HudTray isActive>
        <HudActionBar settings={settings} />
      </HudTray>
    </>
  )
}
