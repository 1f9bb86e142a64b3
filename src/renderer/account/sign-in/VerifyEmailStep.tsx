import { buildSettings } from '#shared/build-settings'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { ErrorLine } from './ErrorLine'
import { SubmitButton } from './SubmitButton'
import type { AuthStepProps } from './steps'

export function VerifyEmailStep({ state, requests }: AuthStepProps) {
  const { t } = useI18n()
  const { email, resendSeconds } = state
  return (
    <>
      <h1>{t('验证你的邮箱')}</h1>
      <p className="auth__subtitle">
        {buildSettings.resetLinkHost ? <WhereTheLinkIs email={email} /> : t('验证页面会在浏览器中打开。')}
      </p>
      <ErrorLine message={state.error} />
      <div className="auth__choices">
        <Button size="lg" onClick={requests.leaveVerification}>
          {t('返回登录')}
        </Button>
        <SubmitButton
          progress={state.request?.name === 'resend-verification' && t('发送中...')}
          disabled={resendSeconds > 0}
          onClick={requests.resendVerification}
        >
          {resendSeconds > 0 ? t('重新发送（{{seconds}}s）', { seconds: resendSeconds }) : t('重新发送')}
        </SubmitButton>
      </div>
    </>
  )
}

function WhereTheLinkIs({ email }: { email: string }) {
  const { t } = useI18n()
  return (
    <>
      {email ? (
        <>
          {t('验证链接已发送至')} <strong className="selectable">{email}</strong>
        </>
      ) : (
        t('验证链接已发送')
      )}
      <br />
      {t('点击邮件中的链接即可完成验证。')}
    </>
  )
}
