import type { Ref } from 'react'
import { WAVE_COLUMNS } from './level-wave'
import './HudWave.css'

/** The dots of the level meter. In each column, one moves with the voice and a fainter one follows it. */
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
