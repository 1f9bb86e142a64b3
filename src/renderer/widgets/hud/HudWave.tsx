import type { Ref } from 'react'
import { WAVE_COLUMNS } from './level-wave'
import './HudWave.css'

/** The level meter's dots: one in each column leads, a fainter one trails it. */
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
