import type { CSSProperties } from 'react'
import { ACTION_HOTKEY_SLOTS, type ActionHotkeySlot, actionHotkeyOf } from '#shared/hotkeys/action-hotkeys'
import { useI18n } from '../../base/i18n'
import { useSettings } from '../../base/settings-draft/settings'
import { actionHotkeyLabel } from '../../widgets/action-hotkey-label'
import { DemoStage } from '../DemoStage'
import { OnboardingDemoHud } from '../OnboardingDemoHud'
import './ActionsStage.css'

const LINE_MAY_BREAK = '\u200b'

/** Allows a line break behind each key of a combination. On macOS there is no "+" between them. */
const inLines = (label: string) => label.replace(/[+⌘⌥⇧]/g, `$&${LINE_MAY_BREAK}`)

/** The action keys, arranged like the arrow keys, which are the default. */
const PAD: { action: ActionHotkeySlot; tag: string }[] = [
  { action: 'translate', tag: '翻译' },
  { action: 'note', tag: '笔记' },
  { action: 'write', tag: '帮我写' },
  { action: 'dealer', tag: '搜索' },
]

/** Shows that the user decides with one of four keys, while speaking, what happens with the text. */
export function ActionsStage() {
  const { t } = useI18n()
  const settings = useSettings(all => all)
  return (
    <DemoStage>
      <div className="actions-stage__hud">
        <OnboardingDemoHud />
      </div>
      <div className="actions-stage__pad">
        {PAD.map(({ action, tag }) => {
          const hotkey = actionHotkeyOf(settings, action)
          const label = hotkey ? t(actionHotkeyLabel(hotkey)) : '–'
          return (
            <div key={action} className={`actions-stage__key actions-stage__key--${action}`}>
              <kbd
                data-long={label.length > 2 || undefined}
                style={{ '--turn': ACTION_HOTKEY_SLOTS.indexOf(action) } as CSSProperties}
              >
                {inLines(label)}
              </kbd>
              <span>{t(tag)}</span>
            </div>
          )
        })}
      </div>
    </DemoStage>
  )
}
