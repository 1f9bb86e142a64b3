/*
 * Offers debug controls for the parallel search: a single test search, a stress test that repeats
 * it, and a button for the drop failure notice. The stress test's fields are local text, while its
 * progress comes from the `dealer` snapshot. Switching it on checks the fields first, then calls
 * the API; the fields stay locked while the test is on or a call is pending.
 */
import { useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { useToast } from '../../widgets/toasts'
import { PanelField } from '../PanelField'
import { useAttempt } from '../useAttempt'
import { wholeNumberWithin } from '../whole-number'

/**
 * The error text in `StressRows` spells out both limits as plain numbers, so it has to change
 * along with them.
 */
const SHORTEST_INTERVAL_MS = 1000
const LONGEST_INTERVAL_MS = 60_000
const LONGEST_PREFIX = 120

export function DealerSection() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const { attempt } = useAttempt()
  return (
    <SettingsGroup title={t('并行搜索')}>
      <SettingRow label={t('测试并行搜索')} hint={t('使用「今天天气」打开所有启用的搜索平台')}>
        <Button onClick={() => attempt('testDealerSearch', () => api.testDealerSearch('今天天气'))}>
          {t('测试搜索')}
        </Button>
      </SettingRow>
      <StressRows />
      <SettingRow label={t('测试拖放失败提示')} hint={t('显示桌面中下方的「未找到拖入目标」黑色提示')}>
        <Button onClick={() => attempt('debugShowCapsuleDropToast', api.debugShowCapsuleDropToast)}>
          {t('显示提示')}
        </Button>
      </SettingRow>
    </SettingsGroup>
  )
}

/** Controls of a stress test that opens the parallel search again and again, to provoke rare crashes. */
function StressRows() {
  const api = useDesktopApi()
  const { t, dateLocale } = useI18n()
  const toast = useToast()
  const { attempt, isRunning } = useAttempt()
  const stress = useSnapshot(({ dealer }) => dealer.stress)
  const { enabled, intervalMs, queryPrefix, lastError } = stress
  // Hides the global `setInterval` inside this component: here the name sets the field's text and
  // starts no timer.
  const [interval, setInterval] = useState(String(intervalMs))
  const [prefix, setPrefix] = useState(queryPrefix)
  // The `stress` values last copied into the fields.
  const [adopted, adopt] = useState(stress)
  // Compares the snapshot with the values last adopted, not with the fields, so typing isn't
  // overwritten; a new interval or prefix refills both fields. Setting state during render makes
  // React render again at once. `adopt` has to be part of it, or the condition would stay true and
  // the renders would loop.
  if (adopted.intervalMs !== intervalMs || adopted.queryPrefix !== queryPrefix) {
    adopt(stress)
    setInterval(String(intervalMs))
    setPrefix(queryPrefix)
  }

  const wantedInterval = wholeNumberWithin(interval, SHORTEST_INTERVAL_MS, LONGEST_INTERVAL_MS)
  // The interval's error goes first. With both fields valid this is `false`, so no message appears
  // and the start isn't blocked.
  const inputError =
    wantedInterval === null
      ? t('间隔必须在 1000 到 60000 毫秒之间')
      : prefix.trim() === '' && t('查询前缀不能为空')

  // Call this only while `inputError` is falsy: the `!` relies on `toggleDealerStress` having
  // ruled out a `null` interval.
  const start = async () => {
    await api.debugStartDealerStress({ intervalMs: wantedInterval!, queryPrefix: prefix.trim() })
    toast.show(t('压力模式已启动'))
  }
  const stop = async () => {
    await api.debugStopDealerStress()
    toast.show(t('压力模式已停止'))
  }
  // Stopping ignores the fields. Starting with invalid ones shows the reason in a toast and never
  // reaches the API. The switch isn't moved here; it follows `enabled` in the snapshot.
  const toggleDealerStress = async (isOn: boolean) => {
    if (!isOn) await attempt('debugStopDealerStress', stop, t('停止压力模式失败'))
    else if (inputError) toast.show(inputError)
    else await attempt('debugStartDealerStress', start, t('启动压力模式失败'))
  }

  const state = enabled ? (stress.running ? t('本轮运行中') : t('等待下一轮')) : t('已停止')
  // Passes a missing time through unchanged, so that `filter(Boolean)` drops it from the status
  // lines.
  const time = (label: string, at: string | null) =>
    at && `${label} ${new Date(at).toLocaleTimeString(dateLocale)}`
  // Each text also serves as its React key, so no two of them may read the same.
  const facts = [
    state,
    t('轮次 {{count}}', { count: stress.iteration }),
    time(t('下次运行'), stress.nextRunAt),
    time(t('上次开始'), stress.lastStartedAt),
    stress.lastQuery && `${t('最近查询')} ${stress.lastQuery}`,
  ]
  // `isRunning` covers a pending start or stop call; `enabled` covers the test itself, including
  // the wait between rounds.
  const areFieldsLocked = isRunning || enabled
  return (
    <>
      <SettingRow
        label={t('并行搜索压力模式')}
        hint={t('持续重复关闭并重新打开所有启用的搜索平台，用于逼出偶发崩溃；崩溃细节会写入主进程日志')}
      >
        <Switch
          ariaLabel={t('并行搜索压力模式')}
          disabled={isRunning}
          checked={enabled}
          onChange={isOn => void toggleDealerStress(isOn)}
        />
      </SettingRow>
      <SettingRow
        label={t('运行间隔（毫秒）')}
        hint={t('停止后可修改；每轮会先关闭旧窗口，再重新拉起所有已启用平台')}
      >
        <PanelField
          type="number"
          min={SHORTEST_INTERVAL_MS}
          max={LONGEST_INTERVAL_MS}
          step={500}
          aria-label={t('运行间隔（毫秒）')}
          aria-invalid={wantedInterval === null}
          disabled={areFieldsLocked}
          value={interval}
          onChange={setInterval}
        />
      </SettingRow>
      <SettingRow label={t('查询前缀')} hint={t('实际查询会自动追加轮次和时间戳，降低缓存命中')}>
        <PanelField
          maxLength={LONGEST_PREFIX}
          aria-label={t('查询前缀')}
          aria-invalid={prefix.trim() === ''}
          disabled={areFieldsLocked}
          value={prefix}
          onChange={setPrefix}
        />
      </SettingRow>
      <div className="setting-row">
        <div className="setting-row__info" role="status">
          <span className="setting-row__label">{t('当前状态')}</span>
          {facts.filter(Boolean).map(fact => (
            <span key={fact} className="setting-row__hint">
              {fact}
            </span>
          ))}
          {inputError && <span className="setting-row__hint dev-failed">{inputError}</span>}
          {lastError && (
            <span className="setting-row__hint dev-failed">
              {t('最近错误')} {lastError}
            </span>
          )}
        </div>
      </div>
    </>
  )
}
