import type { SessionTrigger, TranscriptionResult } from '#shared/dictation/records'
import type { SessionStopOptions } from '../../base/dictation-records'
import { runningSession, updateSession } from '../../base/running-session'
import { mainState } from '../../base/state'
import { chooseTextDestination } from '../../base/text-destination'
import type { DictationServices } from '../collaborators'
import { readClipboardText } from '../delivery/insertion'
import { cancelSession } from '../ending/cancel-session'
import { endDictation } from '../ending/end-dictation'
import { queueStop } from '../start/queued-stop'
import { StopLog } from '../stop-log'
import type { StopMoment } from '../stopped-dictation'
import { finalizeSession } from './finalize'

/** Null when there is no text, or when another feature has it. */
export async function stopSession(
  services: DictationServices,
  trigger: SessionTrigger,
  options: SessionStopOptions = {},
): Promise<TranscriptionResult | null> {
  const { dictation } = mainState
  const session = runningSession()
  if (!session || dictation?.phase !== 'running') return null
  if (session.state === 'starting') {
    queueStop(services, dictation, trigger, options)
    return null
  }
  if (session.state === 'idle-recovered') {
    // Its stream has ended already, and the offer to try again stays.
    await cancelSession(services)
    return null
  }
  // Where nobody waits for it, the text goes where the user writes.
  if (session.action === 'composer' && !options.handsTextBack) updateSession({ action: 'insert' })
  const destination = chooseTextDestination(services.textDestinations(), mainState.activeSession!)
  if (destination) updateSession({ action: destination.action })
  const { sessionId } = dictation
  const moment: StopMoment = {
    dictation,
    sessionId,
    session: mainState.activeSession!,
    destination,
    options,
    clipboardBefore: readClipboardText(),
    log: new StopLog(sessionId),
  }
  dictation.phase = 'stopping'
  dictation.hasStoppedItself = options.isUnasked === true
  try {
    return await finalizeSession(services, moment, trigger)
  } finally {
    // Whatever broke on the way, the next dictation can begin.
    if (dictation.isCurrent()) endDictation(services, dictation)
  }
}
