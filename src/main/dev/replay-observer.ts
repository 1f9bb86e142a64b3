/*
 * Subscribes to four runtime events, keeps those that carry the replay's session id, and gathers
 * them into texts, counts and start times. Times are measured from the moment of subscribing, so
 * the observer has to exist before the replay is requested. The caller waits for `closed`, calls
 * `stop` to unsubscribe, and reads the result through `seen`.
 */
import type { WireEvents } from '#shared/runtime/events'
import type { RuntimeClient } from '../runtime/client'
import type { VisibleEvent } from './replay-metrics'
import { createStartupProjection } from './startup-projection'

export type ReplayObserver = ReturnType<typeof observeReplay>

/**
 * Collects the events of the runtime program for this replay, and ignores those of a dictation at the same
 * time.
 */
export function observeReplay(runtime: Pick<RuntimeClient, 'on'>, replayId: string) {
  const startedAt = Date.now()
  const nowMs = () => Date.now() - startedAt
  // Turns a clock time into milliseconds since the start. A stream opened in advance may have
  // connected earlier, which gives 0 instead of a negative time.
  const sinceStart = (time: number | null) => (time === null ? null : Math.max(0, time - startedAt))
  const projection = createStartupProjection({ sessionId: replayId, nowMs })
  const visible: VisibleEvent[] = []
  let finalEventCount = 0
  let lastReady: WireEvents['asr-ready'] | null = null
  // The promise below replaces this at once, before a handler can call it.
  let close = () => {}
  const closed = new Promise<void>(resolve => {
    close = resolve
  })
  const isOurs = ({ sessionId }: { sessionId: string }) => sessionId === replayId
  const undo = [
    runtime.on('asr-visible', event => {
      if (!isOurs(event)) return
      visible.push(event)
      projection.onAsrVisible(event)
    }),
    runtime.on('asr-final', event => {
      if (isOurs(event)) finalEventCount += 1
    }),
    runtime.on('asr-ready', event => {
      if (!isOurs(event)) return
      lastReady = event
      projection.onAsrReady({
        wsConnectedAtMs: sinceStart(event.wsConnectedAt),
        startFrameSentAtMs: sinceStart(event.startFrameSentAt),
        asrReadyAtMs: sinceStart(event.readyAt) ?? nowMs(),
        asrReadyObservedAtMs: nowMs(),
      })
    }),
    runtime.on('ws-close', event => {
      if (isOurs(event)) close()
    }),
  ]
  return {
    startedAt,
    /** Resolves when the speech stream has closed. */
    closed,
    // Returns the collected list itself, not a copy, while the count and last ready event are
    // those at the time of the call.
    seen: () => ({ visible, finalEventCount, lastReady, times: projection.state }),
    stop() {
      for (const remove of undo) remove()
    },
  }
}
