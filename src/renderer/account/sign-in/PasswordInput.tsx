import { Eye, EyeOff } from 'lucide-react'
import { type KeyboardEventHandler, type Ref, useState } from 'react'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import '../../widgets/form.css'
import './PasswordInput.css'

interface PasswordInputProps {
  id?: string
  value: string
  onChange: (value: string) => void
  onKeyDown?: KeyboardEventHandler
  disabled?: boolean
  placeholder?: string
  /** Tells password managers whether to fill in the saved password or to suggest a new one. */
  autoComplete?: 'current-password' | 'new-password'
  inputRef?: Ref<HTMLInputElement>
}

export function PasswordInput({ onChange, placeholder, inputRef, ...rest }: PasswordInputProps) {
  const { t } = useI18n()
  const [isVisible, setIsVisible] = useState(false)
  const Icon = isVisible ? EyeOff : Eye
  return (
    <div className="password-input">
      <input
        ref={inputRef}
        type={isVisible ? 'text' : 'password'}
        className="setting-input setting-input--full"
        placeholder={placeholder ?? t('密码')}
        spellCheck={false}
        onChange={event => onChange(event.target.value)}
        {...rest}
      />
      <PlainButton
        className="password-input__toggle"
        tabIndex={-1}
        aria-label={isVisible ? t('隐藏密码') : t('显示密码')}
        onClick={() => setIsVisible(!isVisible)}
      >
        <Icon size={16} aria-hidden />
      </PlainButton>
    </div>
  )
}
