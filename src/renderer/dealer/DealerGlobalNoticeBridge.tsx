import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { measureNoticeBubble } from '../widgets/overlay-bubbles'

const NOTICE_MS = 4000

/** Shows notices in the parallel search: drawn by a window above the outside sites, which cover the page. */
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
