// The back end listens: what was a start is a recording.
import { broadcastSessionSnapshot } from '../../base/host'
import { type AsrReadyEvent, mainState } from '../../base/state'
import type { WireEvents } from '../../runtime/wire-events'
import type { DictationServices } from '../collaborators'
import { markSessionRecording } from '../session-projection'
import { runQueuedStop } from './queued-stop'
import { finalizeStartupTelemetry, forgetStartupEvents, markReadyCueHandled } from './startup-record'

/** True when the session records from now on. */
export function handleAsrReady(services: DictationServices, event: AsrReadyEvent): boolean {
  const { sessionId } = event
  const record = mainState.startupTelemetry.get(sessionId)
  if (record) {
    record.wsConnectedAt = event.wsConnectedAt ?? undefined
    record.startFrameSentAt = event.startFrameSentAt ?? undefined
    record.asrReadyAt = event.readyAt ?? undefined
  }
  if (!markSessionRecording(mainState, sessionId)) return false
  if (record) record.recordingVisibleAt = Date.now()
  forgetStartupEvents(sessionId)
  broadcastSessionSnapshot()
  markReadyCueHandled(services.telemetry, record, sessionId)

  if (runQueuedStop(sessionId)) return true
  registerActionHotkeys(services).catch(error =>
    console.warn('[nuv] registerActionHotkeys after asr-ready failed', error),
  )
  return true
}

/** False when the start has not registered its record yet. */
export function handleFirstFrameSent(
  { telemetry }: DictationServices,
  { sessionId, sentAt }: WireEvents['first-frame-sent'],
): boolean {
  const record = mainState.startupTelemetry.get(sessionId)
  if (!record) return false
  record.firstFrameSentAt ??= sentAt
  mainState.firstFrameSentEvents.delete(sessionId)
  finalizeStartupTelemetry(telemetry, sessionId)
  return true
}

async function registerActionHotkeys({ hotkeys, settings }: DictationServices): Promise<void> {
  await hotkeys.registerActionHotkeys(await settings.read())
}
