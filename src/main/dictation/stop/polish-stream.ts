// Collects the polished text from events of the runtime program between the stop and the end of its stream.

import { atMostEvery, STREAMED_TEXT_UPDATE_MS } from '../../base/at-most-every'
import { endsWithin } from '../../base/ends-within'
import { broadcastSessionSnapshot } from '../../base/host'
import { sendEvent } from '../../base/requests'
import { updateSession } from '../../base/running-session'
import { mainState } from '../../base/state'
import type { RuntimeEvents } from '../../runtime/events'
import { subscribeStopPhaseEvents } from '../../runtime/stop-phase'
import { sendPartialText } from '../partial-text'
import type { StoppedDictation } from '../stopped-dictation'
import { runtimeErrorCode } from './runtime-error'

/**
 * Time to wait for the last event after the answer to the stop. Events come over another connection than
 * answers and can be a moment late.
 */
const LAST_EVENT_GRACE_MS = 250

/**
 * Fills in `stopped.stream` with the events of the speech stream. The returned function waits for the last
 * event, then removes the listeners.
 */
export function followPolishStream(runtime: RuntimeEvents, stopped: StoppedDictation): () => Promise<void> {
  const { dictation, sessionId, stream, log, isNoteEdit } = stopped
  const isTimeToShow = atMostEvery(STREAMED_TEXT_UPDATE_MS)
  let hearClose = () => {}
  const isClosed = new Promise<void>(resolve => {
    hearClose = resolve
  })
  const ofSession =
    <Event extends { sessionId: string }>(listener: (event: Event) => void) =>
    (event: Event) => {
      if (event.sessionId === sessionId) listener(event)
    }

  const unsubscribe = subscribeStopPhaseEvents(runtime, {
    'stop-sent': ofSession(({ sentAt }) => {
      log.stopSent(sentAt)
    }),
    'asr-done': ofSession(() => {
      stream.asrDone = true
      if (!dictation.isCurrent() || mainState.activeSession?.state !== 'transcribing') return
      updateSession({ state: 'correcting' })
      mainState.activePartialText = null
      sendPartialText()
      broadcastSessionSnapshot()
    }),
    'polish-delta': ofSession(({ text }) => {
      log.deltaReceived()
      stream.accumulated += text
      if (!dictation.isCurrent()) return
      mainState.activePartialText = stream.accumulated
      if (!isTimeToShow()) return
      sendPartialText()
      if (isNoteEdit) {
        sendEvent(mainState.mainWindow, 'noteVoiceEditDelta', { sessionId, text: stream.accumulated })
      }
    }),
    'polish-done': ofSession(({ fullText, receivedAt, model = '', outputMode = '', promptVersion }) => {
      log.polishDone(receivedAt)
      Object.assign(stream, { full: fullText, model, outputModeEcho: outputMode, promptVersion })
    }),
    'polish-error': ofSession(({ message, code, category, details }) => {
      stream.error = message
      stream.errorCode = code ?? runtimeErrorCode(message)
      stream.errorCategory = category
      stream.errorDetails = details ?? stream.errorDetails
    }),
    'ws-close': ofSession(({ sessionId: _, ...close }) => {
      stream.wsClose = close
      hearClose()
    }),
  })
  return async () => {
    await endsWithin(LAST_EVENT_GRACE_MS, isClosed)
    unsubscribe()
  }
}
