// What the runtime program reports of a dictation, turned into the state of its session.
import type { Unsubscribe } from '#desktop/contract'
import { broadcastSessionSnapshot, stopSession } from '../base/host'
import { isSessionTokenCurrent, takeQueuedStop } from '../base/session-lifecycle'
import { type AsrReadyEvent, mainState, type QueuedStop } from '../base/state'
import type { WireEvents } from '../runtime/wire-events'
import type { DictationServices } from './collaborators'
import { sendPartialText } from './partial-text'
import { applyPartialTextUpdate, markSessionRecording } from './session-projection'
import { failStartupOnWsClose } from './start/startup-failure'
import { finalizeStartupTelemetry, forgetStartupEvents, markReadyCueHandled } from './start/startup-record'

/** Events may come before the start has registered their session. The start takes them up. */
const STARTUP_EVENT_TTL_MS = 60_000

export function attachAsrEventListeners(services: DictationServices): Unsubscribe {
  const { runtime, telemetry, warm } = services
  const undo = [
    runtime.on('asr-session-started', ({ sessionId, backendSessionId }) => {
      if (mainState.activeSession?.sessionId !== sessionId) return
      mainState.activeBackendSession = backendSessionId ? { sessionId, backendSessionId } : null
    }),
    runtime.on('asr-ready', event => {
      keepForStart(mainState.asrReadyEvents, event)
      handleAsrReady(services, event)
    }),
    runtime.on('first-frame-sent', event => {
      keepForStart(mainState.firstFrameSentEvents, event)
      handleFirstFrameSent(services, event)
    }),
    runtime.on('asr-partial', ({ sessionId }) => {
      const record = mainState.startupTelemetry.get(sessionId)
      if (!record || record.firstPartialAt) return
      record.firstPartialAt = Date.now()
      finalizeStartupTelemetry(telemetry, sessionId)
    }),
    runtime.on('asr-visible', event => {
      if (applyPartialTextUpdate(mainState, event)) sendPartialText()
    }),
    runtime.on('ws-close', close => {
      keepForStart(mainState.startupWsCloseEvents, close)
      failStartupOnWsClose(services, close)
      warm.rewarmAfterSocketClose(close.sessionId, close)
    }),
    runtime.on('channel-ready', () => warm.channelReady()),
    runtime.on('channel-unavailable', event => {
      console.warn('[nuv] ASR channel unavailable', event)
      warm.channelUnavailable()
    }),
    runtime.on('channel-rejected', event => {
      console.warn('[nuv] ASR channel rejected', event.code, event.reason)
      warm.channelRejected(event)
    }),
  ]
  return () => {
    for (const remove of undo) remove()
  }
}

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

  const stop = takeQueuedStop()
  if (stop && isStopOf(stop, sessionId)) {
    void runQueuedStop(stop)
    return true
  }
  if (stop) {
    console.warn('[nuv] queued stop dropped', {
      ...stop,
      sessionId,
      currentToken: mainState.sessionLifecycleToken,
    })
  }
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

function keepForStart<Event extends { sessionId: string }>(kept: Map<string, Event>, event: Event): void {
  const { sessionId } = event
  kept.set(sessionId, event)
  setTimeout(() => {
    if (kept.get(sessionId) === event) kept.delete(sessionId)
  }, STARTUP_EVENT_TTL_MS).unref()
}

function isStopOf(stop: QueuedStop, sessionId: string): boolean {
  const isOfSession = stop.activeSessionId === null || stop.activeSessionId === sessionId
  return isOfSession && isSessionTokenCurrent(stop.lifecycleToken)
}

async function registerActionHotkeys({ hotkeys, settings }: DictationServices): Promise<void> {
  await hotkeys.registerActionHotkeys(await settings.read())
}

/** The user had stopped before the back end was ready. */
async function runQueuedStop(stop: QueuedStop): Promise<void> {
  const { trigger, source, queuedAt, returnFocusAfterCommit } = stop
  console.info('[nuv] queued stop consumed', {
    trigger,
    source,
    sessionId: mainState.activeSession?.sessionId,
    queuedMs: Date.now() - queuedAt,
  })
  try {
    await stopSession(trigger, { returnFocusAfterCommit })
  } catch (error) {
    console.error('[nuv] queued stopSession error', error)
  }
}
