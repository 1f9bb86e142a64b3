import { useEffect, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { type CorrectionState, InlineCorrection } from './inline-correction'

export type InlineCorrectionController = CorrectionState &
  Pick<InlineCorrection, 'start' | 'startVoiceEdit' | 'accept' | 'revert'> & {
    /** The same as `revert`: cancels a running correction, or discards the result of a finished one. */
    stop: () => void
  }

/** The correction of one screen. A running correction is cancelled when the screen is hidden or unmounted. */
export function useInlineCorrection(): InlineCorrectionController {
  const api = useDesktopApi()
  const [correction] = useState(() => new InlineCorrection(api))
  const state = useSyncExternalStore(correction.subscribe, correction.read)
  useEffect(() => correction.cancelRunning, [correction])
  const { start, startVoiceEdit, accept, revert } = correction
  return { ...state, start, startVoiceEdit, accept, revert, stop: revert }
}
