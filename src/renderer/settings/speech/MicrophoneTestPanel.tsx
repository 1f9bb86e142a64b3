/*
 * Runs a microphone test from a button and shows its progress, result or error. The MicTest object
 * holds the state outside React; the panel subscribes to it and renders by phase. The effect
 * returns test.stop as its cleanup, so React calls it when the device changes or the panel
 * unmounts, even if no test is running.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { Translate } from '#shared/i18n/translate'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { MicTest } from '../../recordings/mic-test'
import type { MicTestState } from '../../recordings/mic-test-state'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { MicMeter } from './MicMeter'

/** Tests whether the microphone hears the user. Leaving the tab or selecting another device ends the test. */
export function MicrophoneTestPanel({ deviceId }: { deviceId: string }) {
  const { t } = useI18n()
  const api = useDesktopApi()
  // The initialiser creates one test per mounted panel. A new object on each render would lose the
  // running test and subscribe again.
  const [test] = useState(() => new MicTest(api))
  // These functions are passed without their object, so they must not depend on being called as
  // methods. React also needs read to return the same object until the state changes.
  const state = useSyncExternalStore(test.subscribe, test.read)
  // biome-ignore lint/correctness/useExhaustiveDependencies: selecting another device ends the test
  useEffect(() => test.stop, [test, deviceId])

  const isRunning = state.phase === 'running'
  return (
    <>
      <SettingRow label={t('麦克风测试')} hint={hintOf(state, t)}>
        <Button
          disabled={state.phase === 'starting'}
          onClick={() => (isRunning ? test.stop() : void test.start(deviceId))}
        >
          {t(isRunning ? '停止测试' : '测试麦克风')}
        </Button>
      </SettingRow>
      {state.phase === 'error' && (
        <p className="speech-tab__problem" role="alert">
          {t(state.message)}
        </p>
      )}
      {isRunning && <MicMeter bars={state.bars} level={state.level} />}
    </>
  )
}

/**
 * While running, a peak of 0.734 with 12 seconds left shows 73% and 12s. When idle, it shows the
 * last test's peak, unless that is 0. The other phases have no hint.
 */
function hintOf(state: MicTestState, t: Translate): string | undefined {
  const percent = (level: number) => ({ percent: Math.round(level * 100) })
  if (state.phase === 'running')
    return `${t('峰值 {{percent}}%', percent(state.peakLevel))} · ${state.secondsLeft}s`
  const hasHeard = state.phase === 'idle' && state.lastPeak > 0
  return hasHeard ? t('最高峰值: {{percent}}%', percent(state.lastPeak)) : undefined
}
