import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { measureNoticeBubble } from '../widgets/overlay-bubbles'

const NOTICE_MS = 4000

/** Shows what there is to tell where outside sites cover the page: the window above them draws it. */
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
