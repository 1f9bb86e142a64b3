import { type Ref, useEffect, useRef } from 'react'
import type { DesktopApi } from '#shared/desktop-api'
import { LevelMeter } from './level-meter'
import { pollLevels } from './level-polling'
import { WAVE_COLUMNS } from './level-wave'
import './HudLevelMeter.css'

interface HudLevelMeterProps {
  api: Pick<DesktopApi, 'getAudioLevels'> | null
  /** Null before the microphone is open: the meter rests. */
  sessionId: string | null
}

/** Shows how loud the speaker is heard. */
export function HudLevelMeter({ api, sessionId }: HudLevelMeterProps) {
  const wave = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!api || !sessionId || !wave.current) return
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

/** The meter's dots: one in each column leads, a fainter one trails it. */
export function HudWave({ ref }: { ref?: Ref<HTMLDivElement> }) {
  return (
    <div className="hud-wave" ref={ref} aria-hidden>
      {WAVE_COLUMNS.map(({ phase }) => (
        <span key={phase}>
          <i />
          <i />
        </span>
      ))}
    </div>
  )
}
