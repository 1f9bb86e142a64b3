import { useEffect, useState } from 'react'
import type { CapsuleWindowSnapshot } from '#shared/snapshot/records'

export type PanelPhase = 'hidden' | 'entering' | 'visible' | 'leaving'

/** Duration of the phases `entering` and `leaving`. The panel's animations end within it. */
const MOTION_MS = 300

export function nextPanelPhase(
  phase: PanelPhase,
  { parked, capsule }: Pick<CapsuleWindowSnapshot, 'parked' | 'capsule'>,
): PanelPhase {
  if (parked) return 'hidden'
  if (capsule.mode === 'hidden') return phase === 'hidden' ? phase : 'leaving'
  return phase === 'visible' ? phase : 'entering'
}

export function usePanelPhase(snapshot: CapsuleWindowSnapshot): PanelPhase {
  const [current, setPhase] = useState<PanelPhase>('hidden')
  const phase = nextPanelPhase(current, snapshot)
  // Sets the phase while rendering, not in an effect, so that the animation starts in the same frame.
  if (phase !== current) setPhase(phase)

  useEffect(() => {
    if (phase !== 'entering' && phase !== 'leaving') return
    const timer = setTimeout(() => setPhase(phase === 'entering' ? 'visible' : 'hidden'), MOTION_MS)
    return () => clearTimeout(timer)
  }, [phase])
  return phase
}
