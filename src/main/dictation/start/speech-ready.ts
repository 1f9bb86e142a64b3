// The back end listens: what was a start is a recording.
import { broadcastSessionSnapshot } from '../../base/host'
import { type AsrReadyEvent, mainState } from '../../base/state'
import type { WireEvents } from '../../runtime/wire-events'
import type { DictationServices } from '../collaborators'
import { markSessionRecording } from '../session-projection'
import { runQueuedStop } from './queued-stop'
import { finalizeStartupTelemetry, forgetStartupEvents, markReadyCueHandled } from './startup-record'

export function handleAsrReady(services: DictationServices, event: AsrReadyEvent): void {
  const { sessionId } = event
  const record = mainState.startupTelemetry.get(sessionId)
  if (record) {
    record.wsConnectedAt = event.wsConnectedAt ?? undefined
    record.startFrameSentAt = event.startFrameSentAt ?? undefined
    record.asrReadyAt = event.readyAt ?? undefined
  }
  if (!markSessionRecording(mainState, sessionId)) return
  if (record) record.recordingVisibleAt = Date.now()
  forgetStartupEvents(sessionId)
  broadcastSessionSnapshot()
  markReadyCueHandled(services.telemetry, record, sessionId)

  if (runQueuedStop(sessionId)) return
  registerActionHotkeys(services).catch(error =>
    console.warn('[nuv] registerActionHotkeys after asr-ready failed', error),
  )
}

export function handleFirstFrameSent(
  { telemetry }: DictationServices,
  { sessionId, sentAt }: WireEvents['first-frame-sent'],
): void {
  const record = mainState.startupTelemetry.get(sessionId)
  // Otherwise the start will look for it when it has registered its own.
  if (!record) return
  record.firstFrameSentAt ??= sentAt
  mainState.firstFrameSentEvents.delete(sessionId)
  finalizeStartupTelemetry(telemetry, sessionId)
}

async function registerActionHotkeys({ hotkeys, settings }: DictationServices): Promise<void> {
  await hotkeys.registerActionHotkeys(await settings.read())
}
