import { useEffect, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { type CorrectionState, InlineCorrection } from './inline-correction'

export type InlineCorrectionController = CorrectionState &
  Pick<InlineCorrection, 'start' | 'startVoiceEdit' | 'accept' | 'revert'> & {
    /** What `revert` does, while the text is still being written. */
    stop: () => void
  }

/** The correction of one screen. It gives up what still runs when the screen goes away or is put to rest. */
export function useInlineCorrection(): InlineCorrectionController {
  const api = useDesktopApi()
  const [correction] = useState(() => new InlineCorrection(api))
  const state = useSyncExternalStore(correction.subscribe, correction.read)
  useEffect(() => correction.rest, [correction])
  const { start, startVoiceEdit, accept, revert } = correction
  return { ...state, start, startVoiceEdit, accept, revert, stop: revert }
}
