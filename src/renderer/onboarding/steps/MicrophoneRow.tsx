import { Mic } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { Translate } from '#shared/i18n/translate'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSettings } from '../../base/settings-draft/settings'
import { useSnapshot } from '../../base/snapshots'
import { MicTest } from '../../recordings/mic-test'
import { MIC_TEST_BARS, MIC_TEST_SECONDS, type MicTestState } from '../../recordings/mic-test-state'
import { isWindowIdle, subscribeWindowActivity } from '../../widgets/window-activity'
import { SetupRow } from '../SetupRow'
import { AllowedMark } from './AllowedMark'
import './MicrophoneRow.css'

/** A level above this counts as speech. A quiet room stays below it. */
const HEARD_LEVEL = 0.2
const SILENCE_HINT_SECONDS = 6

const SILENCE = new Array<number>(MIC_TEST_BARS).fill(0)

/** Shows that the microphone is allowed, and its level, so that the user can check it by speaking. */
export function MicrophoneRow() {
  const devices = useSnapshot(snapshot => snapshot.devices)
  const preferred = useSettings(settings => settings.preferredDeviceId)
  const deviceId = devices.some(({ id }) => id === preferred) ? preferred : ''
  // A new `key` starts the test again: another microphone may work where the last one failed.
  return <HeardMicrophone key={[deviceId, ...devices.map(({ id }) => id)].join()} deviceId={deviceId} />
}

function HeardMicrophone({ deviceId }: { deviceId: string }) {
  const { t } = useI18n()
  const state = useMicrophoneLevel(deviceId)
  const [isHeard, setHeard] = useState(false)
  const isRunning = state.phase === 'running'
  if (isRunning && state.level >= HEARD_LEVEL && !isHeard) setHeard(true)
  const hasProblem = state.phase === 'error'

  return (
    <>
      <SetupRow icon={<Mic aria-hidden />} label={t('麦克风')}>
        {!hasProblem && <AllowedMark />}
      </SetupRow>
      <div className="microphone-level" data-problem={hasProblem || undefined}>
        {!hasProblem && (
          <span className="microphone-level__bars" aria-hidden>
            {(isRunning ? state.bars : SILENCE).map((level, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the bars differ only in their position
              <i key={index} style={{ scale: `1 ${Math.max(0.12, level)}` }} />
            ))}
          </span>
        )}
        <span role="status">{isHeard && !hasProblem ? t('听到你了') : adviceOf(state, t)}</span>
      </div>
    </>
  )
}

/** Tests the microphone while the user is looking at the window and isn't dictating. */
function useMicrophoneLevel(deviceId: string): MicTestState {
  const api = useDesktopApi()
  const [test] = useState(() => new MicTest(api))
  const state = useSyncExternalStore(test.subscribe, test.read)
  const isIdle = useSyncExternalStore(subscribeWindowActivity, isWindowIdle)
  const isDictating = useSnapshot(({ activeSession }) => activeSession !== null)
  const isWanted = !isIdle && !isDictating

  // biome-ignore lint/correctness/useExhaustiveDependencies: any change of these must stop the test
  useEffect(() => test.stop, [test, deviceId, isWanted])
  // A test ends by itself after a while. Then the next one starts.
  const isResting = state.phase === 'idle'
  useEffect(() => {
    if (isWanted && isResting) void test.start(deviceId)
  }, [test, deviceId, isWanted, isResting])
  return state
}

function adviceOf(state: MicTestState, t: Translate): string {
  if (state.phase === 'error') return t(state.message)
  const isSilent = state.phase === 'running' && state.secondsLeft <= MIC_TEST_SECONDS - SILENCE_HINT_SECONDS
  return isSilent ? t('还没有听到声音，请检查系统的声音设置。') : t('说句话试试')
}
