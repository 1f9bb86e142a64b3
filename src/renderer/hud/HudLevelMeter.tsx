import { useEffect, useRef } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { HudWave } from '../widgets/hud/HudWave'
import { LevelMeter } from './level-meter'
import { pollLevels } from './level-polling'

/** Shows the sound level. Without a session the microphone isn't open, and the meter doesn't move. */
export function HudLevelMeter({ sessionId }: { sessionId: string | null }) {
  const api = useDesktopApi()
  const wave = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!sessionId || !wave.current) return
    const meter = new LevelMeter(wave.current)
    const stopPolling = pollLevels(
      () => api.getAudioLevels(sessionId),
      level => meter.show(level),
    )
    return () => {
      stopPolling()
      meter.stop()
    }
  }, [api, sessionId])
  return <HudWave ref={wave} />
}
