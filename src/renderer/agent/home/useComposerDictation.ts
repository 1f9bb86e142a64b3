import { useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useSnapshot } from '../../base/snapshots'
import { DICTATING_LABELS } from './dictation-states'

type Composer = 'home' | 'chat'

/** Dictations into the text fields of the home page: at its start (`home`) and in a conversation (`chat`). */
export function useComposerDictation() {
  const api = useDesktopApi()
  const action = useSnapshot(({ activeSession: session }) =>
    session && session.state in DICTATING_LABELS ? session.action : null,
  )
  const [target, setTarget] = useState<Composer | null>(null)
  const isComposing = action === 'composer'

  /**
   * Starts a dictation into a text field, or ends it and resolves to its text. Resolves to `null` when there
   * is no text.
   */
  async function toggle(composer: Composer): Promise<string | null> {
    if (action && !isComposing) return null
    if (!isComposing) setTarget(composer)
    try {
      const answer = await api.toggleAppInputSession()
      // The dictation has only just started, so there is no text yet.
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
    /** The text field that gets the text of the running dictation, or `null`. */
    activeComposer: isComposing ? (target ?? 'home') : null,
    /** True during a dictation that isn't for this page: the voice buttons here can't end it. */
    isDisabled: action !== null && !isComposing,
    toggle,
  }
}
