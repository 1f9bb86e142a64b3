/*
 * Combines the running session, the sign-in state and the settings into one strip below the home
 * page's text field. The parent passes in whether the user is dictating and signed in, while the
 * rest is read from the snapshot and the settings.
 */
import { useI18n } from '../../base/i18n'
import { useSettings } from '../../base/settings-draft/settings'
import { useSnapshot } from '../../base/snapshots'
import { formatAccelerator } from '../../hotkeys/format-accelerator'
import { Button } from '../../widgets/Button'
import { DICTATING_LABELS } from './dictation-states'
import { PolishRetry } from './PolishRetry'
import './DictationStrip.css'

interface DictationStripProps {
  isDictating: boolean
  isSignedIn: boolean
  onOpenAccount: () => void
}

/** Shows the state of the dictation, its hotkey, and problems that keep the user from dictating. */
export function DictationStrip({ isDictating, isSignedIn, onOpenAccount }: DictationStripProps) {
  const { t } = useI18n()
  // Without a session the state is 'idle'. `DICTATING_LABELS` has no entry for it, so the standby
  // text appears.
  const state = useSnapshot(({ activeSession }) => activeSession?.state ?? 'idle')
  // Compares with `false` on purpose: while the profile is missing the value is undefined, and no
  // warning is shown.
  const isUnverified = useSnapshot(({ auth }) => isSignedIn && auth.profile?.emailVerified === false)
  // The secondary hotkey counts only when the first is empty. If both are empty, the strip says
  // that none is set.
  const hotkey = useSettings(settings => settings.hotkey || settings.hotkeySecondary)
  return (
    <div className="dictation-strip" data-active={isDictating}>
      <span className="dictation-strip__state">{t(DICTATING_LABELS[state] ?? '听写待命')}</span>
      <span className="dictation-strip__key">
        {hotkey ? (
          <>
            <kbd>{formatAccelerator(hotkey, t)}</kbd>
            {t('开始 / 结束')}
          </>
        ) : (
          t('未设置语音输入快捷键')
        )}
      </span>
      {state === 'idle-recovered' && <p className="dictation-strip__warning">{t('会话异常中断')}</p>}
      {!isDictating && <PolishRetry />}
      {isUnverified && (
        <p className="dictation-strip__warning">
          {t('请先完成邮箱验证后再使用语音输入')}
          <Button size="sm" onClick={onOpenAccount}>
            {t('去验证')}
          </Button>
        </p>
      )}
      {!isSignedIn && (
        <Button variant="primary" size="sm" onClick={onOpenAccount}>
          {t('登录后使用 Nuvra Agent')}
        </Button>
      )}
    </div>
  )
}
