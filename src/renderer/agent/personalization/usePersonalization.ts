import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { registerDraftFlusher } from '../../base/bridge/draft-flushers'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { useToast } from '../../widgets/toasts'
import type { PersonalRequest } from './personal-record'
import { Personalization, type PersonalizationState } from './personalization'

interface PersonalizationOptions {
  /** Whether a toast reports that the style profile or memory failed to load. Some pages don't need them. */
  notifyLoadErrors: boolean
}

export type PersonalizationOfUser = ReturnType<typeof usePersonalization>

/** The signed-in user's wishes for the agent's style, and its memory of them, with functions to edit both. */
export function usePersonalization({ notifyLoadErrors }: PersonalizationOptions) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const account = useSnapshot(({ auth }) => (auth.status === 'authenticated' ? (auth.email ?? '') : null))
  const [personalization] = useState(() => new Personalization(api))
  const state = useSyncExternalStore(personalization.subscribe, personalization.read)

  const tellFailure = useEffectEvent((message: string, request: PersonalRequest) => {
    if (request !== 'get' || notifyLoadErrors) toast.show(t(message), { iconVariant: 'warn' })
  })
  useEffect(
    () => personalization.onFailure((message, request) => tellFailure(message, request)),
    [personalization],
  )
  // There is no clean-up when the page is left, since its last edits are still to be saved.
  useEffect(() => personalization.open(account), [personalization, account])
  useEffect(() => registerDraftFlusher(personalization.flush), [personalization])

  return {
    ...state,
    controlsDisabled: isOutOfReach(state.loadState),
    memoryControlsDisabled: isOutOfReach(state.memoryLoadState),
    refresh: personalization.refresh,
    setStyleInfluences: personalization.setStyleInfluences,
    setAdditionalContext: personalization.setAdditionalContext,
    toggleStyleProfile: personalization.toggleStyleProfile,
    setAgentMemory: personalization.setAgentMemory,
    toggleAgentMemory: personalization.toggleAgentMemory,
    clearAgentMemory: personalization.clearAgentMemory,
  }
}

/** True when the style profile or the memory can't be edited. While it is loading, it can. */
function isOutOfReach(loadState: PersonalizationState['loadState']): boolean {
  return loadState === 'error' || loadState === 'unauthenticated'
}
