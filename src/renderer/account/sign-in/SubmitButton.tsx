import type { ReactNode } from 'react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { Spinner } from '../../widgets/Spinner'

interface SubmitButtonProps {
  /** Text that describes the running request, `false` while none is running. */
  progress: string | false
  waitSeconds?: number
  disabled?: boolean
  onClick: () => void
  children: ReactNode
}

/** Main button of a sign-in step. Shows the running request, or the seconds until the user may try again. */
export function SubmitButton({ progress, waitSeconds = 0, disabled, onClick, children }: SubmitButtonProps) {
  const { t } = useI18n()
  const isWaiting = waitSeconds > 0
  return (
    <Button
      variant="primary"
      size="lg"
      className="auth__submit"
      disabled={Boolean(progress) || isWaiting || disabled}
      onClick={onClick}
    >
      {progress && <Spinner />}
      {progress || (isWaiting ? t('请等待 {{seconds}}s', { seconds: waitSeconds }) : children)}
    </Button>
  )
}
