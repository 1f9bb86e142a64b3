/*
 * Offers buttons that replay rare moments of the app: the first-run guide, the states of an update
 * and the welcome note. The guide is reopened by saving a setting through `useDebugSettings`; the
 * others are direct calls to the desktop API, wrapped in `attempt`. No button keeps any state
 * here.
 */
import type { SimulatedUpdateKind } from '#shared/dev/requests'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { useDebugSettings } from '../debug-settings'
import { useAttempt } from '../useAttempt'

/**
 * `kind` is what the request carries and also the React key, so it must be unique in this list.
 */
const UPDATE_STATES: { kind: SimulatedUpdateKind; label: string }[] = [
  { kind: 'downloading', label: '下载中' },
  { kind: 'downloaded', label: '已就绪' },
  { kind: 'first-run', label: '更新完成' },
  { kind: 'up-to-date', label: '已是最新' },
  { kind: 'error', label: '更新失败' },
]

export function SetupSection() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const { saveDebugSettings, isSaving } = useDebugSettings()
  const { attempt } = useAttempt()
  // `isSaving` blocks only the button that writes settings. The two `attempt` calls pass no
  // failure text, so their errors are logged without a toast. `debugSeedWelcomeNote` is handed
  // over as a bare function and therefore runs without `api` as its `this`.
  return (
    <SettingsGroup title={t('应用引导与更新')}>
      <SettingRow label={t('重新进入引导')} hint={t('主窗口回到首次引导，只重置 setupCompleted')}>
        <Button
          disabled={isSaving}
          onClick={() => saveDebugSettings({ setupCompleted: false }, t('已重新进入引导'))}
        >
          {t('重新进入引导')}
        </Button>
      </SettingRow>
      <SettingRow label={t('模拟更新弹窗')} hint={t('测试 UpdateBanner 的三种状态（15 秒后自动消失）')}>
        <div className="dev-choices">
          {UPDATE_STATES.map(({ kind, label }) => (
            <Button
              key={kind}
              size="sm"
              onClick={() => attempt('debugSimulateUpdate', () => api.debugSimulateUpdate(kind))}
            >
              {t(label)}
            </Button>
          ))}
        </div>
      </SettingRow>
      <SettingRow label={t('插入笔记引导')} hint={t('向笔记中添加一条默认引导笔记')}>
        <Button onClick={() => attempt('debugSeedWelcomeNote', api.debugSeedWelcomeNote)}>
          {t('添加引导笔记')}
        </Button>
      </SettingRow>
    </SettingsGroup>
  )
}
