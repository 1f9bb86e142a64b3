// Every start, cancel and reset of a dictation moves the lifecycle token on. Work that began under an older
// token stops quietly at its next step and cleans up only what it owns.
import type { DictationSession, SessionState, SessionTrigger } from '#shared/dictation/records'
import type { SessionStopOptions } from './dictation-records'
import { mainState, type QueuedStop } from './state'

export class SessionSupersededError extends Error {
  constructor() {
    super('Session lifecycle superseded')
    this.name = 'SessionSupersededError'
  }
}

let lifecycleAbort = new AbortController()
let queuedStopListener: ((stop: QueuedStop) => void) | null = null

export function setSessionLifecycleToken(token: number): void {
  mainState.sessionLifecycleToken = token
  forgetQueuedStop()
  // The old signal goes first, so that nothing of the old lifecycle sees the new one as its own.
  lifecycleAbort.abort(new SessionSupersededError())
  lifecycleAbort = new AbortController()
}

export function advanceSessionLifecycle(): number {
  setSessionLifecycleToken(mainState.sessionLifecycleToken + 1)
  return mainState.sessionLifecycleToken
}

/** Aborted when the token next moves. */
export function sessionLifecycleSignal(): AbortSignal {
  return lifecycleAbort.signal
}

export function isSessionTokenCurrent(token: number): boolean {
  return token === mainState.sessionLifecycleToken
}

export function assertCurrentLifecycle(token: number): void {
  if (!isSessionTokenCurrent(token)) throw new SessionSupersededError()
}

export function isSessionSuperseded(error: unknown): error is SessionSupersededError {
  return error instanceof SessionSupersededError
}

export function logUnlessSuperseded(message: string, error: unknown): void {
  if (!isSessionSuperseded(error)) console.error(message, error)
}

const ENDED_STATES: readonly SessionState[] = ['idle-recovered', 'error']

/** Null also when the last one only shows how it has ended: then the next can begin. */
export function liveSession(): DictationSession | null {
  const { activeSession } = mainState
  return activeSession && ENDED_STATES.includes(activeSession.state) ? null : activeSession
}

/** Whether anything of a dictation is under way that a crash of the runtime program would end. */
export function hasLiveSessionLifecycle(flags: {
  activeSession: boolean
  pendingHudSession: boolean
  startInFlight: boolean
  stopping: boolean
  systemAudioMuted: boolean
}): boolean {
  return Object.values(flags).some(Boolean)
}

export function backendSessionIdFor(sessionId: string): string | null {
  const backend = mainState.activeBackendSession
  return backend?.sessionId === sessionId ? backend.backendSessionId : null
}

export function queuePendingStop(
  trigger: SessionTrigger,
  source: string,
  options: SessionStopOptions = {},
): QueuedStop {
  const stop: QueuedStop = {
    trigger,
    source,
    queuedAt: Date.now(),
    lifecycleToken: mainState.sessionLifecycleToken,
    activeSessionId: mainState.activeSession?.sessionId ?? null,
    returnFocusAfterCommit: options.returnFocusAfterCommit === true,
  }
  mainState.queuedPendingStopTrigger = stop
  queuedStopListener?.(stop)
  return stop
}

/** For whoever carries it out. */
export function takeQueuedStop(): QueuedStop | null {
  const stop = mainState.queuedPendingStopTrigger
  forgetQueuedStop()
  return stop
}

export function forgetQueuedStop(): void {
  mainState.queuedPendingStopTrigger = null
}

export function setQueuedStopListener(listener: ((stop: QueuedStop) => void) | null): void {
  queuedStopListener = listener
}
