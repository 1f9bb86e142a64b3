/*
 * Draws the HUD once the bridge and the first snapshot are there, and keeps its theme in step with
 * the settings in each snapshot.
 */
import { BridgeGate } from '../../base/BridgeGate'
import { SnapshotGate, useSnapshot } from '../../base/snapshots'
import { Hud } from '../../hud/Hud'
import { useThemePreference } from '../theme'

export default function HudWindowRoot() {
  return (
    <BridgeGate>
      <SnapshotGate failureText="无法加载 HUD 快照。">
        <HudWindow />
      </SnapshotGate>
    </BridgeGate>
  )
}

function HudWindow() {
  useThemePreference(useSnapshot(({ settings }) => settings.theme))
  return <Hud />
}
