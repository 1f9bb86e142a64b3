/*
 * Offers two debug buttons that change the sign-in state through the desktop API: one signs the
 * user out, the other clears a pending verification. Each action runs inside `attempt` with its
 * own failure text, and its success toast comes only after the API call has resolved.
 */
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { useToast } from '../../widgets/toasts'
import { useAttempt } from '../useAttempt'

export function AuthSection() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const { attempt } = useAttempt()
  // `signOut` compares this value, from the render that handled the click, with the account found
  // afterwards.
  const email = useSnapshot(({ auth }) => auth.email)

  const signOut = () =>
    attempt(
      'debug authLogout',
      async () => {
        // Has to finish before the snapshot is read, or the snapshot could still show the old
        // sign-in.
        await api.authLogout()
        const { auth } = await api.getSnapshot()
        // Doesn't say "signed out" if the user stayed signed in when asked about unsent edits.
        const hasStayed = auth.status === 'authenticated' && auth.email === email
        if (!hasStayed) toast.show(t('已退出登录'))
      },
      t('退出登录失败'),
    )
  const clearPending = () =>
    attempt(
      'debug authClearPending',
      async () => {
        // If this rejects, the toast below is skipped.
        await api.authClearPending()
        toast.show(t('已清除待验证状态'))
      },
      t('清除失败'),
    )

  return (
    <SettingsGroup
      title={t('登录流程调试')}
      description={t(
        '在主窗口中切换到 AuthView 各流程，便于预览 UI。AuthView 内部的「创建账号 / 忘记密码」链接可继续切换到注册和忘记密码流程。',
      )}
    >
      <SettingRow
        label={t('进入登录页')}
        hint={t('调用 authLogout 退出登录，主窗口会切换到 AuthView 的登录界面。')}
      >
        <Button onClick={signOut}>{t('退出登录')}</Button>
      </SettingRow>
      <SettingRow
        label={t('清除待验证邮箱状态')}
        hint={t('用于把主窗口从「验证邮箱」流程切回「登录」流程。')}
      >
        <Button onClick={clearPending}>{t('清除')}</Button>
      </SettingRow>
    </SettingsGroup>
  )
}
