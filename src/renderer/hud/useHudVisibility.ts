import { useEffect, useState } from 'react'
import { HIDDEN, type HudAppearance, nextAppearance } from './hud-appearance'
import type { HudContent } from './session-sources'

/** Duration of the HUD's fading out. The main process hides the window 20 ms later. */
export const HUD_EXIT_MS = 680

export function useHudVisibility(snapshot: HudContent): HudAppearance<HudContent> {
  const [current, setCurrent] = useState<HudAppearance<HudContent>>(HIDDEN)
  const appearance = nextAppearance(current, snapshot)
  // Sets the appearance while rendering, not in an effect, so that the new content is in the same frame.
  if (appearance !== current) setCurrent(appearance)

  const isExiting = appearance.phase === 'exiting'
  useEffect(() => {
    if (!isExiting) return
    const hide = () => setCurrent(({ cycle }) => ({ ...HIDDEN, cycle }))
    const timer = setTimeout(hide, HUD_EXIT_MS)
    return () => clearTimeout(timer)
  }, [isExiting])
  return appearance
}
