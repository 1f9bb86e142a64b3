import type { DictationSession, SessionTrigger, TranscriptionResult } from '#shared/dictation/records'
import type { DictatedText, SessionStopOptions } from '../../base/dictation-records'
import { broadcastSessionSnapshot } from '../../base/host'
import { stopPowerSaveBlocker } from '../../base/power-save'
import { isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import { clearActiveSession, updateActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { cancelSession } from '../session-cancel'
import { finalizeSession } from './finalize'
import { queueStopDuringStart } from './queued-stop'
import { anotherFeature, type TextDestination, whereverItIsMeantToGo } from './text-destination'

/** Null when there is no text, or when somebody else makes it. */
export async function stopSession(
  services: DictationServices,
  trigger: SessionTrigger,
  options: SessionStopOptions = {},
): Promise<TranscriptionResult | null> {
  if (queueStopDuringStart(trigger, options)) return null
  const { activeSession, stopping } = mainState
  if (!activeSession || stopping) return null
  if (activeSession.state === 'idle-recovered') {
    // Its stream has ended already, and the offer to try again stays.
    await cancelSession(services)
    return null
  }
  if (shouldHandDictationToAgent(activeSession)) {
    updateActiveSession({ action: 'agent' })
    await services.handOff.doAgentStop()
    return null
  }
  return stopFor(whereverItIsMeantToGo, services, trigger, options)
}

export async function stopForText(services: DictationServices): Promise<DictatedText | null> {
  const { activeSession, stopping } = mainState
  return activeSession && !stopping ? stopFor(anotherFeature, services, 'click', {}) : null
}

async function stopFor<Result>(
  destination: TextDestination<Result>,
  services: DictationServices,
  trigger: SessionTrigger,
  options: SessionStopOptions,
): Promise<Result | null> {
  const { sessionLifecycleToken } = mainState
  mainState.stopping = true
  try {
    return await finalizeSession(services, trigger, sessionLifecycleToken, options, destination)
  } finally {
    if (isSessionTokenCurrent(sessionLifecycleToken)) {
      mainState.stopping = false
      // Whatever broke on the way, the next dictation can begin.
      if (mainState.activeSession) {
        clearActiveSession()
        broadcastSessionSnapshot()
      }
      stopPowerSaveBlocker()
      services.warm.dictationEnded()
    }
  }
}

/** Whoever dictates in front of the agent speaks to it. */
function shouldHandDictationToAgent({ purpose, action }: DictationSession): boolean {
  const { agentWindow } = mainState
  if (purpose !== 'dictation' || action !== 'insert' || !agentWindow || agentWindow.isDestroyed())
    return false
  return agentWindow.isVisible() && agentWindow.isFocused()
}
