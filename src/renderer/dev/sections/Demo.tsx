/*
 * Switches demo mode on and off and, while it is on, offers to fill in the demo data again. Both
 * buttons go through `switchDemoMode` and are disabled while a change is under way. Labels and
 * button styles follow `demoMode` in the snapshot.
 */
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { useToast } from '../../widgets/toasts'
import { useAttempt } from '../useAttempt'

export function DemoSection() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const { attempt, isRunning } = useAttempt()
  const { active, locale } = useSnapshot(({ demoMode }) => demoMode)

  // `isOn` is the wanted state, not a toggle: passing `true` while demo mode is on calls the
  // enabling API again, which is what the refill button does.
  const switchDemoMode = (isOn: boolean) =>
    attempt(
      'demo mode change',
      async () => {
        await (isOn ? api.debugEnableDemoMode() : api.debugDisableDemoMode())
        // `active` still holds its value from the click, even after the await, so it tells a
        // refill from a first start.
        const changed = active ? t('已重置演示数据') : t('演示模式已开启')
        toast.show(isOn ? changed : t('已退出演示模式'))
      },
      t('切换演示模式失败'),
    )

  // A missing locale would read as English too, but the hint is left out in that case.
  const language = locale === 'zh' ? '中文' : 'English'
  return (
    <SettingsGroup title={t('演示模式')} description={t('改动仅保留在本次演示中，不与云端同步。')}>
      <SettingRow
        label={active ? t('演示模式已开启') : t('演示模式已关闭')}
        hint={locale ? t('演示语言：{{language}}', { language }) : undefined}
      >
        <div className="dev-controls">
          {active && (
            <Button disabled={isRunning} onClick={() => switchDemoMode(true)}>
              {t('重新灌入假数据')}
            </Button>
          )}
          <Button
            variant={active ? 'secondary' : 'primary'}
            disabled={isRunning}
            onClick={() => switchDemoMode(!active)}
          >
            {active ? t('退出演示模式') : t('开启演示模式')}
          </Button>
        </div>
      </SettingRow>
      <SettingRow
        label={t('演示数据')}
        hint={[
          t('体验笔记与快速笔记胶囊、常用语、词典、识别历史、使用统计、待办、账号与设备、通讯录。'),
          t('退出演示或重启 Nuvra 后恢复真实数据。'),
        ].join('\n')}
      />
    </SettingsGroup>
  )
}
