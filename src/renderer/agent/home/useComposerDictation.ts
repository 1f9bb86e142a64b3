import { useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useSnapshot } from '../../base/snapshots'
import { DICTATING_LABELS } from './dictation-states'

type Composer = 'home' | 'chat'

/** Dictations into the composers of this screen. */
export function useComposerDictation() {
  const api = useDesktopApi()
  const action = useSnapshot(({ activeSession: session }) =>
    session && session.state in DICTATING_LABELS ? session.action : null,
  )
  const [target, setTarget] = useState<Composer | null>(null)
  const isComposing = action === 'composer'

  /** Begins one, or ends it and gives its text. */
  async function toggle(composer: Composer): Promise<string | null> {
    if (action && !isComposing) return null
    if (!isComposing) setTarget(composer)
    try {
      const answer = await api.toggleAppInputSession()
      // It has only begun.
      if (answer && !('finalText' in answer)) return null
      setTarget(null)
      return answer?.finalText ?? null
    } catch (error) {
      console.error('[nuv-renderer] app input voice session failed', error)
      setTarget(null)
      return null
    }
  }

  return {
    isDictating: action !== null,
    /** Whose microphone is on. */
    activeComposer: isComposing ? (target ?? 'home') : null,
    /** What is dictated elsewhere can't be ended here. */
    isDisabled: action !== null && !isComposing,
    toggle,
  }
}
