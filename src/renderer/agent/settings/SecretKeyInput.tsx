import { use } from 'react'
import { useI18n } from '../../base/i18n'
import { ControlHint } from '../../widgets/control-hint'
import '../../widgets/form.css'

interface SecretKeyInputProps {
  label: string
  /** What may be shown of the key that is stored, if there is one. */
  configuredMask: string | null
  draft: string
  placeholder: string
  disabled: boolean
  onDraftChange: (draft: string) => void
  /** The field was left with something in it. */
  onSave: () => void
}

/** A key goes in and never comes out again: what is stored is replaced by typing another one. */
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
