import { type RefObject, useEffect, useRef } from 'react'
import { useDesktopApi } from '../base/BridgeGate'

/** Smaller changes are not worth a new size of the window. */
const TOLERANCE = 2

/**
 * Tells how high the window must be for all of the list. What fills the rest of the list is no content, or the panel would
 * never become smaller again.
 */
export function useContentHeight(
  panel: RefObject<HTMLElement | null>,
  list: RefObject<HTMLElement | null>,
  isMoving: boolean,
): void {
  const api = useDesktopApi()
  const reported = useRef(0)
  useEffect(() => {
    if (isMoving) return
    let frame = 0
    const observer = new ResizeObserver(() => {
      frame ||= requestAnimationFrame(() => {
        frame = 0
        const height = contentHeight(panel.current!, list.current!)
        if (Math.abs(height - reported.current) < TOLERANCE) return
        reported.current = height
        void api.updateCapsuleContentHeight(height)
      })
    })
    for (const element of [panel.current!, list.current!, list.current!.firstElementChild!]) {
      observer.observe(element)
    }
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [api, panel, list, isMoving])
}

function contentHeight(panel: HTMLElement, list: HTMLElement): number {
  const { paddingTop, paddingBottom } = getComputedStyle(list)
  const content = list.firstElementChild!.getBoundingClientRect().height
  const aroundList = panel.offsetHeight - list.offsetHeight
  return Math.ceil(aroundList + Number.parseFloat(paddingTop) + content + Number.parseFloat(paddingBottom))
}
