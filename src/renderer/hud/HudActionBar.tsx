import { Languages, NotebookPen, Search, WandSparkles } from 'lucide-react'
import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../shell/i18n'
import { actionHotkeyLabel } from './action-hotkey-label'
import './HudActionBar.css'

const ACTIONS = [
  { label: '存为笔记', Icon: NotebookPen, hotkey: 'noteActionHotkey' },
  { label: '翻译', Icon: Languages, hotkey: 'translationActionHotkey' },
  { label: '并行搜索', Icon: Search, hotkey: 'dealerActionHotkey' },
  { label: '帮我写', Icon: WandSparkles, hotkey: 'writeActionHotkey' },
] as const

/** By how far a triangle that points up has to turn. */
const ARROW_TURNS = new Map([
  ['↑', '0deg'],
  ['→', '90deg'],
  ['↓', '180deg'],
  ['←', '270deg'],
])

/** What else can become of the dictation, and the key for it. */
export function HudActionBar({ settings }: { settings: UserSettings }) {
  const { t } = useI18n()
  return (
    <ul className="hud-actions">
      {ACTIONS.map(({ label, Icon, hotkey }) => {
        const key = settings[hotkey] && actionHotkeyLabel(settings[hotkey])
        const name = `${t(label)} ${key ? t(key) : t('未配置')}`
        return (
          <li key={hotkey} title={name} aria-label={name}>
            <KeyLabel label={key} />
            <Icon size={12} strokeWidth={2} aria-hidden />
          </li>
        )
      })}
    </ul>
  )
}

function KeyLabel({ label }: { label: string }) {
  const { t } = useI18n()
  const turn = ARROW_TURNS.get(label)
  if (!turn) return <span>{label ? t(label) : t('未配置')}</span>
  return (
    <svg viewBox="0 0 8 8" width={8} height={8} style={{ rotate: turn }} aria-hidden>
      <path d="M4 1.2 7.2 6.8H.8Z" fill="currentColor" />
    </svg>
  )
}
