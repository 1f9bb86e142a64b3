import { useI18n } from '../../base/i18n'
import type { AuthMessage } from './auth-state'

/** Always there, so that screen readers hear what appears in it. */
export function ErrorLine({ message }: { message: AuthMessage | null }) {
  const { t } = useI18n()
  return (
    <p className="auth__error" role="alert">
      {message && t(message.text, message.params)}
    </p>
  )
}
