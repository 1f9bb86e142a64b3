import { TriangleAlert } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { Button } from '../widgets/Button'
import { formatAccelerator } from './format-accelerator'
import { GLOBAL_HOTKEYS, hotkeyRefusal, withHotkey } from './hotkey-change'
import './HotkeyProblems.css'

/** Gets through every input method, unless a word is being composed. */
const HEARD_HOTKEY = 'Alt+Shift+Space'

/** Why a chosen hotkey has no effect: another program has it, or the keyboard doesn't. */
export function HotkeyProblems() {
  const problems = useSnapshot(({ permissions }) => permissions.notes)
  return (
    <div className="hotkey-problems" role="status">
      {problems.map(problem => (
        <p key={problem}>
          <TriangleAlert size={14} aria-hidden />
          {problem}
        </p>
      ))}
      <ConsumedHotkey />
    </div>
  )
}

/** A hotkey that the user's input method consumes, and the button that replaces it. */
function ConsumedHotkey() {
  const { t } = useI18n()
  const draft = useSettingsDraft()
  const settings = useSettings(all => all)
  const { hotkeysOfInputMethods, hidesTyping } = useSnapshot(({ permissions }) => permissions)
  const name = GLOBAL_HOTKEYS.find(each => hotkeysOfInputMethods?.includes(settings[each]))
  if (!name) return null
  return (
    <p>
      <TriangleAlert size={14} aria-hidden />
      {t('快捷键 {{key}} 已被输入法占用', { key: formatAccelerator(settings[name], t) })}
      {!hotkeyRefusal(settings, name, HEARD_HOTKEY, hidesTyping) && (
        <Button size="sm" onClick={() => void draft.store(all => withHotkey(all, name, HEARD_HOTKEY))}>
          {t('改用 {{key}}', { key: formatAccelerator(HEARD_HOTKEY, t) })}
        </Button>
      )}
    </p>
  )
}
