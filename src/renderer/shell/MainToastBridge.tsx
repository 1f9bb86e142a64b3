import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useToast } from '../widgets/toasts'

/** Shows messages from the main process as toasts. */
export function MainToastBridge() {
  const toast = useToast()
  const api = useDesktopApi()
  useEffect(() => api.onToast(message => void toast.show(message)), [api, toast])
  return null
}
