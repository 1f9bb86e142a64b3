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

/** Stops the running dictation. Resolves to its text; `null` if there is none or a feature took it. */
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
    // The speech stream has already ended, and the dictation is in the history: just close the session.
    await cancelSession(services)
    return null
  }
  // No page waits for the text, so insert it into the focused application.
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
  dictation.wasStoppedAutomatically = options.isAutomatic === true
  try {
    return await finalizeSession(services, moment, trigger)
  } finally {
    // After an unexpected error, end the dictation here, so that the next one can start.
    if (dictation.isCurrent()) endDictation(services, dictation)
  }
}
