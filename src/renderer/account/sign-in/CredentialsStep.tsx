/*
 * Renders one form for two steps, signing in and signing up, with tabs to switch between them. The
 * inputs are controlled: each change goes to the screen's store through `send` and comes back in
 * `state`. The submit buttons call `requests.submit`, and the fields and the checkbox share one
 * key handler made from the same requests. Only the texts, the consent box and the link for a
 * forgotten password depend on the step.
 */
import { Tabs } from 'radix-ui'
import { type KeyboardEventHandler, type RefObject, useId } from 'react'
import { buildSettings } from '#shared/build-settings'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { classNames } from '../../widgets/class-names'
import { OutsideLink } from '../../widgets/OutsideLink'
import '../../widgets/SegmentedControl.css'
import { EmailField } from './EmailField'
import { ErrorLine } from './ErrorLine'
import { PasswordInput } from './PasswordInput'
import { SubmitButton } from './SubmitButton'
import { type AuthStepProps, submitOnEnter } from './steps'

/**
 * The password ref belongs to the parent, which focuses the field when the step changes or a
 * request ends.
 */
interface CredentialsStepProps extends AuthStepProps {
  passwordRef: RefObject<HTMLInputElement | null>
}

/**
 * Compares the host without its port. Only this literal address counts, so "localhost" wouldn't.
 * The check runs once when the module loads, and an origin that isn't a valid URL would throw
 * there.
 */
const isAccountLocal = new URL(buildSettings.apiOrigin).hostname === '127.0.0.1'

/** The form for signing in and for signing up. */
export function CredentialsStep({ state, send, requests, emailRef, passwordRef }: CredentialsStepProps) {
  const { t } = useI18n()
  const passwordId = useId()
  const isLogin = state.step === 'login'
  // Busy only with the request named like this step. Without a request the left side is
  // `undefined`, which equals no step.
  const isBusy = state.request?.name === state.step
  const registering = state.isInSafetyCheck ? t('正在安全验证') : t('注册中...')
  const onKeyDown = submitOnEnter(requests)

  // Called from two places: by the tabs when the keyboard selects one, and by a tab's own click
  // handler. The comparison drops a call for the step that is already open, such as a click on the
  // active tab.
  const changeStep = (step: string) => {
    if (step !== state.step) send({ type: 'change-step', step: step === 'login' ? 'login' : 'register' })
  }
  // On mouse down, a tab would take the focus from the new step's field, so it changes the step on the click.
  const tab = (step: string, label: string) => (
    <Tabs.Trigger
      value={step}
      className={classNames(
        'segmented-control__option',
        step === state.step && 'segmented-control__option--active',
      )}
      onMouseDown={event => event.preventDefault()}
      onClick={() => changeStep(step)}
    >
      {label}
    </Tabs.Trigger>
  )

  // The panel's value is always the current step, so a single panel serves both tabs and its
  // inputs stay mounted on a switch. Its `tabIndex` of -1 keeps the panel itself out of the Tab
  // order, which then leads from the tabs directly to the fields.
  return (
    <Tabs.Root value={state.step} onValueChange={changeStep}>
      <h1>{t('欢迎使用 Nuvra')}</h1>
      <Tabs.List className="segmented-control auth__tabs">
        {tab('login', t('登录'))}
        {tab('register', t('注册'))}
      </Tabs.List>
      <Tabs.Content value={state.step} tabIndex={-1} className="auth__form">
        <EmailField
          value={state.email}
          onChange={email => send({ type: 'edit', inputs: { email } })}
          onKeyDown={onKeyDown}
          disabled={isBusy}
          inputRef={emailRef}
        />
        <div className="auth__field">
          <label htmlFor={passwordId}>{t('密码')}</label>
          <PasswordInput
            id={passwordId}
            value={state.password}
            onChange={password => send({ type: 'edit', inputs: { password } })}
            onKeyDown={onKeyDown}
            disabled={isBusy}
            placeholder={isLogin ? t('输入密码') : t('至少 8 位')}
            autoComplete={isLogin ? 'current-password' : 'new-password'}
            inputRef={passwordRef}
          />
        </div>
        {isLogin ? (
          <PlainButton
            className="auth__link"
            onClick={() => send({ type: 'change-step', step: 'forgot-password' })}
          >
            {t('忘记密码')}
          </PlainButton>
        ) : (
          <>
            {isAccountLocal && (
              <p className="auth__hint">{t('账号只保存在这台电脑上，用什么邮箱都可以。')}</p>
            )}
            <ConsentBox
              checked={state.consent}
              onKeyDown={onKeyDown}
              disabled={isBusy}
              onChange={consent => send({ type: 'edit', inputs: { consent } })}
            />
          </>
        )}
        <ErrorLine message={state.error} />
        {isLogin ? (
          <SubmitButton
            progress={isBusy && t('登录中...')}
            waitSeconds={state.waitSeconds}
            onClick={requests.submit}
          >
            {t('登录')}
          </SubmitButton>
        ) : (
          <SubmitButton
            progress={isBusy && registering}
            waitSeconds={state.waitSeconds}
            disabled={!state.consent}
            onClick={requests.submit}
          >
            {t('注册')}
          </SubmitButton>
        )}
      </Tabs.Content>
    </Tabs.Root>
  )
}

/**
 * The parent owns the tick: `onChange` only reports the wish, and the box changes when `checked`
 * comes back. The same value enables the button for signing up.
 */
interface ConsentBoxProps {
  checked: boolean
  disabled: boolean
  onChange: (checked: boolean) => void
  onKeyDown: KeyboardEventHandler
}

/**
 * The label encloses the input, so a click on the plain text ticks the box without an `id`. The
 * key handler is the one that the text fields use, so keys behave alike throughout the form.
 */
function ConsentBox({ checked, disabled, onChange, onKeyDown }: ConsentBoxProps) {
  const { t } = useI18n()
  // The links to the terms are inside the checkbox's label, but a click on one doesn't tick the checkbox.
  const link = (path: string, text: string) => (
    <OutsideLink url={`${buildSettings.webOrigin}${path}`}>{text}</OutsideLink>
  )
  return (
    <label className="auth__consent">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={event => onChange(event.target.checked)}
        onKeyDown={onKeyDown}
      />
      <span>
        {t('我已阅读并同意')} {link('/terms', t('服务条款'))} {t('和')} {link('/privacy', t('隐私政策'))}
      </span>
    </label>
  )
}
