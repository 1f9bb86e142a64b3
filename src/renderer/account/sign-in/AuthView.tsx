/*
 * Puts the sign-in screen together: it holds the form's state in a reducer store, creates the
 * requests that work on it, and renders the form of the current step. The steps get the same
 * state, `send`, requests and e-mail ref, so what is typed and what is running is known in one
 * place. This component also looks after what spans the steps: where the focus goes, the two
 * countdowns and the language menu.
 */
import { Globe } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { buildSettings } from '#shared/build-settings'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSettingsDraft } from '../../base/settings-draft/settings'
import { useSnapshot } from '../../base/snapshots'
import { useReducerStore } from '../../base/useReducerStore'
import { Select } from '../../widgets/Select'
import { StagedPage } from '../../widgets/StagedPage'
import { useToast } from '../../widgets/toasts'
import { useEverySecond } from '../useEverySecond'
import { createAuthRequests } from './auth-requests'
import { authReducer, initialAuthState } from './auth-state'
import { CredentialsStep } from './CredentialsStep'
import { ForgotPasswordStep } from './ForgotPasswordStep'
import { VerifyEmailStep } from './VerifyEmailStep'
import './AuthView.css'

/**
 * The sign-in screen, which signed-out users see beside a demonstration. It disappears with the first
 * snapshot that has a signed-in user.
 */
export function AuthView({ stage }: { stage?: ReactNode }) {
  const { t } = useI18n()
  const api = useDesktopApi()
  const toast = useToast()
  // Only the first snapshot selects the sign-in step: later ones must not move a user who is typing.
  const { status, email } = useSnapshot(snapshot => snapshot.auth)
  const firstStep = status === 'pending_email_verification' ? 'verify-email' : 'login'
  const [state, store] = useReducerStore(() => initialAuthState(firstStep, email ?? ''), authReducer)
  const { step, waitSeconds, resendSeconds } = state
  const emailRef = useRef<HTMLInputElement>(null)
  const passwordRef = useRef<HTMLInputElement>(null)

  const requests = createAuthRequests(store, api, name => {
    // Without a host for reset links the text speaks of a page opening in the browser, for a reset
    // and a verification alike. Neither text says whether the address has an account.
    if (!buildSettings.resetLinkHost) return void toast.show(t('如邮箱正确，页面会在浏览器中打开'))
    const isReset = name === 'forgot-password'
    toast.show(isReset ? t('重置链接已请求发送') : t('验证邮件已请求发送'), {
      subtitle: t('如邮箱正确，你将很快收到邮件'),
    })
  })

  const isBusy = state.request !== null
  // Fields are disabled during a request and lose the focus. Focus one again, so that the user can correct a
  // refused password at once.
  useEffect(() => {
    if (isBusy) return
    const hasPassword = step === 'login' || step === 'register'
    const next = hasPassword && store.read().email.trim() ? passwordRef : emailRef
    next.current?.focus()
    next.current?.select()
  }, [step, isBusy, store])

  // Each countdown has its own timer, which is on only while seconds are left, so one can end
  // while the other goes on.
  useEverySecond(waitSeconds > 0, () => store.send({ type: 'second-passed', countdown: 'waitSeconds' }))
  useEverySecond(resendSeconds > 0, () => store.send({ type: 'second-passed', countdown: 'resendSeconds' }))

  // Signing in and signing up share the key 'credentials' below, so switching between them keeps
  // the same form mounted. Other steps have their own key and start afresh.
  const hasCredentials = step === 'login' || step === 'register'
  const stepProps = { state, send: store.send, requests, emailRef }
  return (
    <StagedPage stage={stage} corner={hasCredentials && <LanguageSelect />}>
      <div key={hasCredentials ? 'credentials' : step} className="staged-page__step">
        {hasCredentials && <CredentialsStep {...stepProps} passwordRef={passwordRef} />}
        {step === 'verify-email' && <VerifyEmailStep {...stepProps} />}
        {step === 'forgot-password' && <ForgotPasswordStep {...stepProps} />}
      </div>
    </StagedPage>
  )
}

function LanguageSelect() {
  const { t, language } = useI18n()
  const toast = useToast()
  const draft = useSettingsDraft()
  function change(value: string) {
    // Narrows the menu's plain string to the two languages: whatever isn't 'en' becomes 'zh'.
    draft.edit(settings => ({ ...settings, uiLanguage: value === 'en' ? 'en' : 'zh' }))
    void draft.flush().catch(() => toast.show(t('保存失败，请重试。')))
  }
  return (
    <Select
      value={language}
      onChange={change}
      icon={<Globe size={14} aria-hidden />}
      ariaLabel={t('切换语言')}
    >
      <option value="zh">中文</option>
      <option value="en">English</option>
    </Select>
  )
}
