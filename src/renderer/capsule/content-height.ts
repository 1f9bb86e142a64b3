import { type RefObject, useLayoutEffect, useRef } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import type { PanelPhase } from './panel-phase'

/** Smaller changes of the height (in pixels) don't resize the window. */
const TOLERANCE = 2

/**
 * Reports the height that the window needs to show the whole list. The free space below the last note isn't
 * counted, or the window would never become smaller again.
 */
export function useContentHeight(
  panel: RefObject<HTMLElement | null>,
  list: RefObject<HTMLElement | null>,
  phase: PanelPhase,
): void {
  const api = useDesktopApi()
  const reported = useRef(0)
  useLayoutEffect(() => {
    if (phase === 'leaving') return
    const report = () => {
      const height = contentHeight(panel.current!, list.current!)
      if (Math.abs(height - reported.current) < TOLERANCE) return
      reported.current = height
      void api.updateCapsuleContentHeight(height)
    }
    // Reports the height once, before the panel moves in: the window then has the right size from the start.
    if (phase === 'entering') return report()

    let frame = 0
    const observer = new ResizeObserver(() => {
      frame ||= requestAnimationFrame(() => {
        frame = 0
        report()
      })
    })
    for (const element of [panel.current!, list.current!, list.current!.firstElementChild!]) {
      observer.observe(element)
    }
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [api, panel, list, phase])
}

function contentHeight(panel: HTMLElement, list: HTMLElement): number {
  const { paddingTop, paddingBottom } = getComputedStyle(list)
  const content = list.firstElementChild!.getBoundingClientRect().height
  const aroundList = panel.offsetHeight - list.offsetHeight
  return Math.ceil(aroundList + Number.parseFloat(paddingTop) + content + Number.parseFloat(paddingBottom))
}
