import { ACTION_HOTKEY_SLOTS, actionHotkeyOf, type HotkeySettings } from '#shared/hotkeys/action-hotkeys'
import { hudTextWeight } from '#shared/hud/layout'
import { useI18n } from '../../base/i18n'
import { actionHotkeyLabel } from '../action-hotkey-label'
import { ACTION_LOOKS } from '../action-looks'
import './HudActionBar.css'

/** By how far a triangle that points up has to turn. */
const ARROW_TURNS = new Map([
  ['↑', '0deg'],
  ['→', '90deg'],
  ['↓', '180deg'],
  ['←', '270deg'],
])

/** So many characters leave the bar no room for ornaments. */
const CROWDED_WEIGHT = 6

/** What else can become of the dictation, and the key for it. */
export function HudActionBar({ settings }: { settings: HotkeySettings }) {
  const { t } = useI18n()
  const keys = ACTION_HOTKEY_SLOTS.map(action => {
    const accelerator = actionHotkeyOf(settings, action)
    return accelerator ? t(actionHotkeyLabel(accelerator)) : t('未配置')
  })
  const isCrowded = hudTextWeight(keys.filter(key => !ARROW_TURNS.has(key)).join('')) > CROWDED_WEIGHT
  return (
    <ul className="hud-actions" data-crowded={isCrowded || undefined}>
      {ACTION_HOTKEY_SLOTS.map((action, index) => {
        const { label, Icon } = ACTION_LOOKS[action]
        const name = `${t(label)} ${keys[index]}`
        return (
          <li key={action} title={name} aria-label={name}>
            <KeyLabel label={keys[index]!} />
            <Icon aria-hidden />
          </li>
        )
      })}
    </ul>
  )
}

function KeyLabel({ label }: { label: string }) {
  const turn = ARROW_TURNS.get(label)
  if (!turn) return <span>{label}</span>
  return (
    <svg viewBox="0 0 8 8" className="hud-actions__arrow" style={{ rotate: turn }} aria-hidden>
      <path d="M4 1.2 7.2 6.8H.8Z" fill="currentColor" />
    </svg>
  )
}
