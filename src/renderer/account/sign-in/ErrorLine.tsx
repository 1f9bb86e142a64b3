import { useI18n } from '../../base/i18n'
import type { AuthMessage } from './auth-state'

/**
 * Alert with an error message. It is rendered even without a message, because screen readers announce only
 * text that appears in an existing alert.
 */
export function ErrorLine({ message }: { message: AuthMessage | null }) {
  const { t } = useI18n()
  return (
    <p className="auth__error" role="alert">
      {message && t(message.text, message.params)}
    </p>
  )
}
