import type { HotkeySettings } from '#shared/hotkeys/action-hotkeys'
import { HudActionBar } from './HudActionBar'
import { HudPill } from './HudPill'
import { HudSpacer, HudStopPicture } from './HudSides'
import { HudTray } from './HudTray'
import { HudWave } from './HudWave'

/** The HUD as it looks while someone speaks, with the user's own keys. It only shows. */
export function StillHud({ settings }: { settings: HotkeySettings }) {
  return (
    <>
      <HudPill visualState="recording" left={<HudStopPicture />} right={<HudSpacer />}>
        <HudWave />
      </HudPill>
      <HudTray isActive>
        <HudActionBar settings={settings} />
      </HudTray>
    </>
  )
}
