import { use } from 'react'
import { useI18n } from '../../base/i18n'
import { ControlHint } from '../../widgets/control-hint'
import '../../widgets/form.css'

interface SecretKeyInputProps {
  label: string
  /** The stored API key with only a few characters visible, or `null` when none is stored. */
  configuredMask: string | null
  draft: string
  placeholder: string
  disabled: boolean
  onDraftChange: (draft: string) => void
  /** Called when the user leaves the field after typing an API key. */
  onSave: () => void
}

/** A text field for an API key. The stored key is never shown in full: typing another one replaces it. */
export function SecretKeyInput(props: SecretKeyInputProps) {
  const { label, configuredMask, draft, placeholder, disabled, onDraftChange, onSave } = props
  const { t } = useI18n()
  const isBlank = !draft.trim()
  return (
    <input
      type="password"
      className="setting-input setting-input--wide"
      autoComplete="off"
      spellCheck={false}
      aria-label={label}
      aria-describedby={use(ControlHint)}
      value={draft}
      placeholder={configuredMask ? t('已保存 {{mask}}', { mask: configuredMask }) : placeholder}
      disabled={disabled}
      onChange={event => onDraftChange(event.target.value)}
      onKeyDown={event => event.key === 'Enter' && !isBlank && event.currentTarget.blur()}
      onBlur={() => !isBlank && onSave()}
    />
  )
}
