const TICK_MS = 100
/** A glow changes slowly and needs fewer steps than other animations. Each step makes the browser render. */
const GLOW_STEP_MS = 2 * TICK_MS

/** Moves the paused animations inside an element on by a timer, as long as the element is in the page. */
export function moveOrnaments(element: HTMLElement | null): (() => void) | undefined {
  if (!element || matchMedia('(prefers-reduced-motion: reduce)').matches) return
  let time = 0
  const timer = setInterval(() => {
    time += TICK_MS
    const paused = element.getAnimations({ subtree: true }).filter(({ playState }) => playState === 'paused')
    for (const animation of paused) {
      const step = isGlow(animation) ? GLOW_STEP_MS : TICK_MS
      if (time % step === 0) animation.currentTime = Number(animation.currentTime) + step
    }
  }, TICK_MS)
  return () => clearInterval(timer)
}

function isGlow(animation: Animation): boolean {
  return animation instanceof CSSAnimation && animation.animationName === 'hud-glow'
}
