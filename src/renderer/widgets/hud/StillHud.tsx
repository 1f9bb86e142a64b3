import type { HotkeySettings } from '#shared/hotkeys/action-hotkeys'
import { HudActionBar } from './HudActionBar'
import { HudPill } from './HudPill'
import { HudSpacer, HudStopPreview } from './HudSides'
import { HudTray } from './HudTray'
import { HudWave } from './HudWave'

/** A picture of the HUD during a dictation, with the user's own hotkeys. */
export function StillHud({ settings }: { settings: HotkeySettings }) {
  return (
    <>
      <HudPill visualState="recording" left={<HudStopPreview />} right={<HudSpacer />}>
        <HudWave />
      </HudPill>
      <HudTray isActive>
        <HudActionBar settings={settings} />
      </HudTray>
    </>
  )
}
