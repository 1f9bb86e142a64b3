import { mainLog } from '../base/log'
import { mainState } from '../base/state'

/** Logs how long each step takes from the stop of a dictation to the inserted text. */
export class StopLog {
  readonly #sessionId: string
  readonly requestedAt = Date.now()
  #sentAt: number | null = null
  #firstDeltaAt: number | null = null
  #polishDoneAt: number | null = null

  constructor(sessionId: string) {
    this.#sessionId = sessionId
  }

  /** Whether the back end has been told that the user stopped speaking. */
  get wasStopSent(): boolean {
    return this.#sentAt !== null
  }

  stopSent(at: number): void {
    this.#sentAt = at
    const released = mainState.stopHotkeyReleasedAt
    const releasedAt = released?.sessionId === this.#sessionId ? released.at : null
    this.#write('stop_sent', {
      stop_requested_to_stop_sent_ms: span(this.requestedAt, at) ?? 'na',
      hotkey_release_to_stop_sent_ms: span(releasedAt, at) ?? 'na',
    })
  }

  deltaReceived(): void {
    this.#firstDeltaAt ??= Date.now()
  }

  polishDone(at = Date.now()): void {
    this.#polishDoneAt = at
    this.#write('polish_done', { stop_sent_to_polish_done_ms: span(this.#sentAt, at) ?? 'na' })
  }

  /** The durations that telemetry reports. */
  polishTimes() {
    return {
      stopToFirstDeltaMs: span(this.#sentAt, this.#firstDeltaAt),
      stopToDoneMs: span(this.#sentAt, this.#polishDoneAt),
    }
  }

  resultReceived(): void {
    const now = Date.now()
    this.#write('result_received', {
      stop_to_result_ms: now - this.requestedAt,
      polish_done_to_result_ms: span(this.#polishDoneAt, now) ?? 'na',
    })
  }

  insertionComplete({ kind, reason }: { kind: string; reason?: string | null }): void {
    const now = Date.now()
    this.#write('insertion_complete', {
      outcome: kind,
      ...(reason && { reason }),
      stop_to_insert_ms: now - this.requestedAt,
      polish_done_to_insert_ms: span(this.#polishDoneAt, now) ?? 'na',
    })
  }

  #write(event: string, fields: Record<string, string | number>): void {
    const pairs = Object.entries(fields).map(([name, value]) => `${name}=${value}`)
    mainLog(`[nuv][stop] ${this.#sessionId} ${event} ${pairs.join(' ')}`)
  }
}

function span(from: number | null, to: number | null): number | undefined {
  return from === null || to === null ? undefined : to - from
}
