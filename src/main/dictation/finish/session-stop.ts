import type { SessionTrigger, TranscriptionResult } from '#shared/dictation/records'
import type { SessionStopOptions } from '../../base/dictation-records'
import { broadcastSessionSnapshot } from '../../base/host'
import { isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import { chooseTextDestination } from '../../base/text-destination'
import { clearActiveSession, updateActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { queueStopDuringStart } from '../start/queued-stop'
import { finalizeSession } from './finalize'
import { cancelSession } from './session-cancel'

/** Null when there is no text, or when another feature has it. */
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
  // Where nobody waits for it, the text goes where the user writes.
  if (activeSession.action === 'composer' && !options.handsTextBack) updateActiveSession({ action: 'insert' })
  const destination = chooseTextDestination(services.textDestinations(), mainState.activeSession!)
  if (destination) updateActiveSession({ action: destination.action })
  const { sessionLifecycleToken } = mainState
  mainState.stopping = true
  mainState.hasStoppedItself = options.isUnasked === true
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
      services.warm.dictationEnded()
    }
  }
}
