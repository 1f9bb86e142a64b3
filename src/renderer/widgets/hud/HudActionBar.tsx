import { ACTION_HOTKEY_SLOTS, actionHotkeyOf, type HotkeySettings } from '#shared/hotkeys/action-hotkeys'
import { hudTextWeight } from '#shared/hud/layout'
import { useI18n } from '../../base/i18n'
import { actionHotkeyLabel } from '../action-hotkey-label'
import { ACTION_LOOKS } from '../action-looks'
import './HudActionBar.css'

/** The arrow keys, with the angle by which a triangle that points up has to be turned for each. */
const ARROW_TURNS = new Map([
  ['↑', '0deg'],
  ['→', '90deg'],
  ['↓', '180deg'],
  ['←', '270deg'],
])

/** When the keys' names are wider than this many Chinese characters, the bar shrinks and omits ornaments. */
const CROWDED_WEIGHT = 6

/** Lists what else the user can do with the running dictation, such as translate it, each with its hotkey. */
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
