import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { CapsuleMotionReport } from '#shared/capsule/requests'
import type { DesktopApi } from '#shared/desktop-api'
import { useDesktopApi } from '../base/BridgeGate'
import { isCutOut } from '../widgets/platform'
import type { PanelPhase } from './panel-phase'

const IN_PLACE = { translate: '0px', opacity: '1' }
/** The style sheet says where that is: a panel that is cut out can't leave its window. */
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

/** Moves the panel in and out, each time from where it is, and reports how that went. */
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
    // A window that is cut out goes at once, with what stands in it.
    const goesAtOnce = phase === 'leaving' && isCutOut()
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

/** Gives the function that ends it. Only its first call counts. */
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
    // A picture is on the screen when the next one begins. The window waits for that to come into sight.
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
