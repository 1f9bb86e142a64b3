/** Slow, soft light needs no more frames than this, and each costs the whole browser some work. */
const FRAME_MS = 100

/** Turns the paused animations inside an element on by hand, for as long as it is on the page. */
export function moveOrnaments(element: HTMLElement | null): (() => void) | undefined {
  if (!element || matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const timer = setInterval(() => {
    const paused = element.getAnimations({ subtree: true }).filter(({ playState }) => playState === 'paused')
    for (const animation of paused) animation.currentTime = Number(animation.currentTime) + FRAME_MS
  }, FRAME_MS)
  return () => clearInterval(timer)
}
