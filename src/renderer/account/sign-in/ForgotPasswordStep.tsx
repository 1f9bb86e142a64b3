import { buildSettings } from '#shared/build-settings'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { EmailField } from './EmailField'
import { ErrorLine } from './ErrorLine'
import { SubmitButton } from './SubmitButton'
import { type AuthStepProps, submitOnEnter } from './steps'

const { resetLinkHost } = buildSettings

export function ForgotPasswordStep({ state, send, requests, emailRef }: AuthStepProps) {
  const { t } = useI18n()
  const isBusy = state.request?.name === 'forgot-password'
  return (
    <>
      <h1>{t('重置密码')}</h1>
      <p className="auth__subtitle">
        {t(
          resetLinkHost
            ? '输入注册邮箱，我们会发送重置链接。'
            : '输入注册邮箱，浏览器中会打开设置新密码的页面。',
        )}
      </p>
      <div className="auth__form">
        <EmailField
          value={state.email}
          onChange={email => send({ type: 'edit', inputs: { email } })}
          onKeyDown={submitOnEnter(requests)}
          disabled={isBusy}
          inputRef={emailRef}
        />
        {resetLinkHost && (
          <p className="auth__hint">
            {t('重置链接来自 {{host}}，请在浏览器中打开。', { host: resetLinkHost })}
          </p>
        )}
        <ErrorLine message={state.error} />
        <div className="auth__choices">
          <Button size="lg" onClick={() => send({ type: 'change-step', step: 'login' })}>
            {t('返回登录')}
          </Button>
          <SubmitButton
            progress={isBusy && t('发送中...')}
            waitSeconds={state.waitSeconds}
            onClick={requests.submit}
          >
            {t(resetLinkHost ? '发送重置链接' : '设置新密码')}
          </SubmitButton>
        </div>
      </div>
    </>
  )
}
