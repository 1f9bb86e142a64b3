import { useEffect, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useSnapshot } from '../../base/snapshots'
import { MicTest } from '../../recordings/mic-test'
import type { MicTestState } from '../../recordings/mic-test-state'
import { isWindowIdle, subscribeWindowActivity } from '../../widgets/window-activity'

/** Tests the microphone while the user is looking at the window and isn't dictating. */
export function useMicrophoneLevel(deviceId: string): MicTestState {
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
