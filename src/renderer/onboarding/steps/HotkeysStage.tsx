/*
 * Shows the chosen hotkey as keycaps under the demo HUD. A combination is split into one cap per
 * key by welcomeKeys, while a single key gets its glyph and word from keycapLabel.
 */
import { tryParseHotkey } from '#shared/hotkeys/grammar'
import { useI18n } from '../../base/i18n'
import { useSettings } from '../../base/settings-draft/settings'
import { DemoStage } from '../DemoStage'
import { Keycap } from '../Keycap'
import { keycapLabel } from '../keycap-label'
import { OnboardingDemoHud } from '../OnboardingDemoHud'
import { welcomeKeys } from '../welcome-keys'
import './HotkeysStage.css'

/** Shows the chosen hotkey, and how it makes the HUD appear. */
export function HotkeysStage() {
  const { t } = useI18n()
  const hotkey = useSettings(settings => settings.hotkey || settings.hotkeySecondary)
  const isCombination = tryParseHotkey(hotkey)?.kind === 'combo'
  // On macOS, CommandOrControl+K becomes the caps ⌘ and K. An empty hotkey gives one dash by
  // either path.
  const keys = isCombination ? welcomeKeys(hotkey, t).map(word => ({ word })) : [keycapLabel(hotkey)]
  return (
    <DemoStage>
      <div className="hotkeys-stage__hud">
        <OnboardingDemoHud />
      </div>
      <div className="hotkeys-stage__keys">
        {keys.map(key => (
          <Keycap key={key.word} {...key} />
        ))}
      </div>
    </DemoStage>
  )
}
