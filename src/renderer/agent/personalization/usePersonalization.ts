import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { registerDraftFlusher } from '../../base/bridge/draft-flushers'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { useToast } from '../../widgets/toasts'
import type { PersonalRequest } from './personal-record'
import { Personalization, type PersonalizationState } from './personalization'

interface PersonalizationOptions {
  /** A screen that only sends on what is known of the user goes on without it. */
  notifyLoadErrors: boolean
}

export type PersonalizationOfUser = ReturnType<typeof usePersonalization>

/** How the signed-in user wants the agent to be, and what it remembers of them, to be shown and edited. */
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
  // Nothing is closed when the screen goes away: its last edit is still to be saved.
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

/** What is still on its way can be edited already. */
function isOutOfReach(loadState: PersonalizationState['loadState']): boolean {
  return loadState === 'error' || loadState === 'unauthenticated'
}
