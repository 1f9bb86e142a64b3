import { useEffect, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { MicMeter } from './MicMeter'
import { MicTest } from './mic-test'

/** Shows whether the microphone hears the user. The test ends when they leave the tab or choose another device. */
export function MicrophoneTestPanel({ deviceId }: { deviceId: string }) {
  const { t } = useI18n()
  const api = useDesktopApi()
  const [test] = useState(() => new MicTest(api))
  const state = useSyncExternalStore(test.subscribe, test.read)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another device ends the test of this one
  useEffect(() => test.stop, [test, deviceId])

  const isRunning = state.phase === 'running'
  const hint =
    (state.phase === 'error' && t(state.message)) ||
    (state.phase === 'idle' &&
      state.lastPeak > 0 &&
      t('最高峰值: {{percent}}%', { percent: Math.round(state.lastPeak * 100) }))
  return (
    <>
      <SettingRow label={t('麦克风测试')} hint={hint || undefined}>
        <Button
          disabled={state.phase === 'starting'}
          onClick={() => (isRunning ? test.stop() : void test.start(deviceId))}
        >
          {t(isRunning ? '停止测试' : '测试麦克风')}
        </Button>
      </SettingRow>
      {isRunning && <MicMeter {...state} />}
    </>
  )
}
