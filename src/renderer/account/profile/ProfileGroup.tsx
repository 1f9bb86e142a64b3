/*
 * Renders the profile part of the account screen: avatar, nickname with editing in place, a
 * reminder to verify the e-mail address, and the sign-out. The phase and draft of a name edit live
 * in the account view state: the edit button sends `name.start`, typing sends `name.change`, and
 * leaving the field calls `saveName`, which either saves or just closes the edit. The profile and
 * the e-mail address come from the snapshot instead, so a saved nickname appears here once a
 * snapshot carries it. The sign-out keeps its phase in local state.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import type { ReducerStore } from '../../base/useReducerStore'
import { Button } from '../../widgets/Button'
import { ConfirmDialog } from '../../widgets/ConfirmDialog'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { useToast } from '../../widgets/toasts'
import type { AccountActions } from './account-actions'
import type { AccountViewAction, AccountViewState } from './account-view-state'

/** Longest nickname that the field takes. The service may refuse a shorter one, too. */
const LONGEST_NAME = 32

interface ProfileGroupProps extends Pick<AccountViewState, 'nameEdit' | 'resend'> {
  send: ReducerStore<AccountViewState, AccountViewAction>['send']
  actions: AccountActions
}

export function ProfileGroup({ nameEdit, resend, send, actions }: ProfileGroupProps) {
  const { t } = useI18n()
  const { profile, email } = useSnapshot(({ auth }) => ({ profile: auth.profile, email: auth.email ?? '' }))
  const displayName = profile?.displayName ?? ''
  const editButton = useRef<HTMLButtonElement>(null)
  // False during `saving`, too: the field is gone by then, but the edit button stays disabled
  // until the request has ended.
  const isIdle = nameEdit.phase === 'idle'
  // Starts as true, so that the effect doesn't grab the focus when the screen opens.
  const wasIdle = useRef(true)
  // The name field has disappeared and the keyboard focus with it: move the focus to the edit button.
  useEffect(() => {
    // The body is the active element only if the focus went nowhere else. A user who left the
    // field with Tab or by clicking another control keeps the focus there. The render that brings
    // back `idle` also enables the button, so it can take the focus here.
    if (isIdle && !wasIdle.current && document.activeElement === document.body) editButton.current!.focus()
    wasIdle.current = isIdle
  }, [isIdle])

  return (
    <SettingsGroup title={t('个人资料')}>
      <div className="setting-row profile">
        <span className="profile__avatar" aria-hidden>
          {firstCharacter(displayName || email || 'U')}
        </span>
        <div className="setting-row__info">
          {nameEdit.phase === 'editing' ? (
            <NameField
              draft={nameEdit.draft}
              onChange={draft => send({ type: 'name.change', draft })}
              onCancel={() => send({ type: 'name.cancel' })}
              onLeave={() => void actions.saveName(displayName)}
            />
          ) : (
            <span className="profile__name">{displayName || email.split('@')[0] || t('设置昵称')}</span>
          )}
          <span className="setting-row__hint">{email}</span>
        </div>
        <Button
          ref={editButton}
          disabled={!isIdle}
          onClick={() => send({ type: 'name.start', initial: displayName })}
        >
          {t('编辑')}
        </Button>
        <SignOutButton />
      </div>
      {profile?.emailVerified === false && email && (
        <div className="setting-row">
          <span>{t('请先完成邮箱验证后再使用语音输入')}</span>
          <Button
            size="sm"
            disabled={resend.phase !== 'idle'}
            onClick={() => void actions.resendVerification(email)}
          >
            {resend.phase === 'idle' && t('重新发送验证邮件')}
            {resend.phase === 'sending' && t('发送中...')}
            {resend.phase === 'cooldown' && t('重新发送（{{seconds}}s）', { seconds: resend.secondsLeft })}
          </Button>
        </div>
      )}
    </SettingsGroup>
  )
}

/**
 * Needs a text that isn't empty, hence the 'U' at the end of the caller's fallbacks. Takes a whole
 * code point, so that an emoji made of two UTF-16 units isn't cut in half.
 */
const firstCharacter = (text: string) => String.fromCodePoint(text.codePointAt(0)!).toUpperCase()

interface NameFieldProps {
  draft: string
  onChange: (draft: string) => void
  onCancel: () => void
  /** Called when the name field loses the focus, to save the name. Enter makes it lose the focus, too. */
  onLeave: () => void
}

function NameField({ draft, onChange, onCancel, onLeave }: NameFieldProps) {
  const { t } = useI18n()
  const field = useRef<HTMLInputElement>(null)
  // Runs on mount alone. Selecting the text again after a change would let the next keystroke
  // replace what was just typed.
  useEffect(() => field.current!.select(), [])

  // Enter doesn't save by itself: it blurs the field, and `onBlur` saves, so both ways out share
  // one path. After Escape the phase is `idle`, and a blur that still arrives makes `saveName`
  // return without a request.
  function handleKey(event: KeyboardEvent<HTMLInputElement>) {
    // Ignores keys that an input method uses to compose text.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') onCancel()
    else if (event.key === 'Enter') event.currentTarget.blur()
    else return
    // Reached by Escape and Enter alone. Other keys keep their default action, so Tab moves on and
    // thereby saves.
    event.preventDefault()
  }
  return (
    <input
      ref={field}
      className="setting-input profile__field"
      value={draft}
      maxLength={LONGEST_NAME}
      placeholder={t('设置昵称')}
      aria-label={t('昵称')}
      onChange={event => onChange(event.target.value)}
      onKeyDown={handleKey}
      onBlur={onLeave}
    />
  )
}

/**
 * Asks before the sign-out, except in demo mode, and tells the user that notes and history stay on this
 * computer.
 */
function SignOutButton() {
  const { t } = useI18n()
  const api = useDesktopApi()
  const { active: isDemo, revision } = useSnapshot(({ demoMode }) => demoMode)
  const toast = useToast()
  const [phase, setPhase] = useState<'signed-in' | 'asking' | 'leaving'>('signed-in')
  /** Signs the user out. This takes a moment when the main process still has edits to send. */
  async function signOut() {
    // Disables the button and, as the phase is no longer `asking`, closes the dialog before the
    // request starts.
    setPhase('leaving')
    // A rejected request becomes a toast here, so the next line runs either way and the button can
    // be used again.
    await api.authLogout(revision).catch(() => toast.show(t('操作失败')))
    setPhase('signed-in')
  }
  const question = {
    title: t('退出登录？'),
    consequence: t(
      '你的笔记和识别历史会留在这台电脑上，之后在这里登录的人也能看到。不想让别人看到的，请先删除。',
    ),
    confirmLabel: t('退出登录'),
    isHarmless: true,
  }
  return (
    <>
      <Button disabled={phase === 'leaving'} onClick={isDemo ? signOut : () => setPhase('asking')}>
        {t('退出登录')}
      </Button>
      <ConfirmDialog
        question={phase === 'asking' ? question : null}
        isSubmitting={false}
        onConfirm={signOut}
        onCancel={() => setPhase('signed-in')}
      />
    </>
  )
}
