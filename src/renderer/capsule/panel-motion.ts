import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { CapsuleMotionReport } from '#shared/capsule/requests'
import type { DesktopApi } from '#shared/desktop-api'
import { useDesktopApi } from '../base/BridgeGate'
import { lacksTransparentWindows } from '../widgets/platform'
import type { PanelPhase } from './panel-phase'

const IN_PLACE = { translate: '0px', opacity: '1' }
/**
 * The position of the closed panel. It is set in the style sheet, since it differs between platforms: where
 * windows can't be transparent, the panel can't slide out of its window.
 */
const AWAY = { translate: 'var(--capsule-away)', opacity: 'var(--capsule-away-opacity)' }

const MOTIONS = {
  entering: {
    id: 'capsule-panel-enter',
    to: IN_PLACE,
    duration: 300,
    easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)',
  },
  leaving: { id: 'capsule-slide-out', to: AWAY, duration: 260, easing: 'cubic-bezier(0.4, 0, 1, 1)' },
}

/** Animates the panel in and out from its current position, and reports the first frame and the end. */
export function usePanelMotion(
  panel: RefObject<HTMLElement | null>,
  phase: PanelPhase,
  transitionId: string | null,
): void {
  const api = useDesktopApi()
  const place = useRef(AWAY)
  const endMeasurement = useRef(() => {})

  useLayoutEffect(() => {
    if (phase === 'hidden') place.current = AWAY
    if (phase !== 'entering' && phase !== 'leaving') return
    const element = panel.current!
    const { to, duration, ...timing } = MOTIONS[phase]
    // Where windows can't be transparent, the window disappears at once, together with its content.
    const goesAtOnce = phase === 'leaving' && lacksTransparentWindows()
    const isStill = goesAtOnce || matchMedia('(prefers-reduced-motion: reduce)').matches
    const motion = element.animate([place.current, goesAtOnce ? place.current : to], {
      ...timing,
      duration: isStill ? 1 : duration,
      fill: 'forwards',
    })
    motion.onfinish = () => endMeasurement.current()
    return () => {
      const { translate, opacity } = getComputedStyle(element)
      place.current = { translate, opacity }
      motion.cancel()
    }
  }, [panel, phase])

  useEffect(() => {
    if (phase !== 'entering' && phase !== 'leaving') return
    const end = measureMotion(api, phase, transitionId)
    endMeasurement.current = end
    return end
  }, [api, phase, transitionId])
}

/** Measures an animation's frames. The returned function ends that, and reports them to the main process. */
function measureMotion(
  api: Pick<DesktopApi, 'reportCapsuleFirstFrame' | 'reportCapsuleTransitionEnd'>,
  phase: CapsuleMotionReport['phase'],
  transitionId: string | null,
): () => void {
  const frameDeltas: number[] = []
  const longTaskMs: number[] = []
  let latest = performance.now()
  let isSeen = false
  let isOver = false

  const reportSeen = () => {
    if (!isSeen) api.reportCapsuleFirstFrame({ phase, at: Date.now(), transitionId })
    isSeen = true
  }
  const countFrame = () => {
    const now = performance.now()
    // Reports the first frame when the second begins: it is on the screen then, and the window can be shown.
    if (frameDeltas.length === 1) reportSeen()
    frameDeltas.push(now - latest)
    latest = now
    frame = requestAnimationFrame(countFrame)
  }
  let frame = requestAnimationFrame(countFrame)
  const longTasks = new PerformanceObserver(list => {
    longTaskMs.push(...list.getEntries().map(({ duration }) => duration))
  })
  longTasks.observe({ type: 'longtask' })

  return () => {
    if (isOver) return
    isOver = true
    cancelAnimationFrame(frame)
    longTasks.disconnect()
    reportSeen()
    api.reportCapsuleTransitionEnd({ phase, at: Date.now(), transitionId, frameDeltas, longTaskMs })
  }
}
