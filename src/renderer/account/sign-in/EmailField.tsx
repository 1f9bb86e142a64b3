import { type KeyboardEventHandler, type Ref, useId } from 'react'
import { buildSettings } from '#shared/build-settings'
import { useI18n } from '../../base/i18n'
import '../../widgets/form.css'

interface EmailFieldProps {
  value: string
  onChange: (value: string) => void
  onKeyDown: KeyboardEventHandler
  disabled: boolean
  inputRef: Ref<HTMLInputElement>
}

export function EmailField({ onChange, inputRef, ...rest }: EmailFieldProps) {
  const { t } = useI18n()
  const id = useId()
  return (
    <div className="auth__field">
      <label htmlFor={id}>{t('邮箱')}</label>
      <input
        id={id}
        ref={inputRef}
        type="email"
        className="setting-input setting-input--full"
        placeholder={buildSettings.exampleEmail}
        autoComplete="username"
        spellCheck={false}
        onChange={event => onChange(event.target.value)}
        {...rest}
      />
    </div>
  )
}
