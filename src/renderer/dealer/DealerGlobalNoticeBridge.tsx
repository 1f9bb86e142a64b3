import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { measureNoticeBubble } from '../widgets/overlay-bubbles'

const NOTICE_MS = 4000

/**
 * Shows notices of the parallel search. The outside sites cover this page, so the notices are drawn by the
 * overlay, a window above the sites.
 */
export function DealerGlobalNoticeBridge() {
  const api = useDesktopApi()
  useEffect(() => {
    let hiding: ReturnType<typeof setTimeout> | undefined
    const stopListening = api.onToast(content => {
      const bubbleRect = measureNoticeBubble(content)
      if (!bubbleRect) return
      api.overlayShowNotice({ bubbleRect, content })
      clearTimeout(hiding)
      hiding = setTimeout(() => api.overlayHideNotice(), NOTICE_MS)
    })
    return () => {
      stopListening()
      clearTimeout(hiding)
    }
  }, [api])
  return null
}
