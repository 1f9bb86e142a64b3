import { TriangleAlert } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { Button } from '../widgets/Button'
import { formatAccelerator } from './format-accelerator'
import { GLOBAL_HOTKEYS, hotkeyRefusal, withHotkey } from './hotkey-change'
import './HotkeyProblems.css'

/** Offered when an input method consumes a hotkey. This one is consumed only while a word is composed. */
const REPLACEMENT_HOTKEY = 'Alt+Shift+Space'

/** Explains why a chosen hotkey doesn't work, for example because another program uses it. */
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

/** Warns that the user's input method consumes a hotkey, with a button that replaces the hotkey. */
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
      {!hotkeyRefusal(settings, name, REPLACEMENT_HOTKEY, hidesTyping) && (
        <Button
          size="sm"
          onClick={() => void draft.editAndSave(all => withHotkey(all, name, REPLACEMENT_HOTKEY))}
        >
          {t('改用 {{key}}', { key: formatAccelerator(REPLACEMENT_HOTKEY, t) })}
        </Button>
      )}
    </p>
  )
}
