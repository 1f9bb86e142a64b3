import type { MuteLease, StartupTelemetryRecord } from '../../base/dictation-records'
import {
  advanceSessionLifecycle,
  assertCurrentLifecycle,
  isSessionTokenCurrent,
  SessionSupersededError,
} from '../../base/session-lifecycle'
import { createStartupTelemetry } from './startup-record'

/** One start on its way, and what it has taken hold of so far. */
export class StartAttempt {
  readonly token = advanceSessionLifecycle()
  readonly startup: StartupTelemetryRecord
  readonly #controller = new AbortController()
  /** Never fulfilled. */
  readonly aborted = new Promise<never>((_, reject) => {
    this.signal.addEventListener('abort', () => reject(this.signal.reason))
  })

  /** Null when the computer keeps its sound. */
  pendingMute: Promise<MuteLease | null> = Promise.resolve(null)
  hasClaimedWarmSession = false

  constructor(requestedAt: number) {
    this.startup = createStartupTelemetry(requestedAt)
  }

  readonly assertCurrent = () => {
    this.signal.throwIfAborted()
    assertCurrentLifecycle(this.token)
  }

  get signal(): AbortSignal {
    return this.#controller.signal
  }

  /** Nobody waits for it any more: what it still opens has to be closed again. */
  get isOver(): boolean {
    return this.signal.aborted || !this.isLatest
  }

  /** The lifecycle is still that of this start, though the start itself may have failed. */
  get isLatest(): boolean {
    return isSessionTokenCurrent(this.token)
  }

  abort(reason: Error): void {
    this.#controller.abort(reason)
  }
}

let currentStartAttempt: StartAttempt | null = null

export function beginStartAttempt(requestedAt: number): StartAttempt {
  currentStartAttempt = new StartAttempt(requestedAt)
  return currentStartAttempt
}

export function endStartAttempt(attempt: StartAttempt): void {
  if (currentStartAttempt === attempt) currentStartAttempt = null
}

/** The start settles at once, whatever it waits for. */
export function abortCurrentStart(): void {
  if (currentStartAttempt?.isLatest) currentStartAttempt.abort(new SessionSupersededError())
}
