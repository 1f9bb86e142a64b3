/*
 * Lets a developer request stand in for the runtime program by emitting its events on the runtime
 * client, where the usual listeners receive them. Missing fields get defaults, and each handler
 * emits first and then answers through `withLastSnapshot`.
 */
import type { RequestHandlers } from '../base/requests'
import type { RuntimeClient } from '../runtime/client'
import { onlyInAutomationMode } from './automation-mode'
import { withLastSnapshot } from './last-snapshot'

/** Requests that simulate events of the runtime program. */
export function runtimeEventRequests(runtime: Pick<RuntimeClient, 'emit'>) {
  const emit: RuntimeClient['emit'] = (name, payload) => runtime.emit(name, payload)
  return {
    ...onlyInAutomationMode({
      devEmitHotkeyPressed(_page, event) {
        emit('hotkey-pressed', { id: event?.id ?? 'dictation' })
        return withLastSnapshot({})
      },
      devEmitHotkeyReleased(_page, event) {
        // The whole event may be left out: it then becomes a release of 'dictation' after 0 ms.
        const { id, durationMs } = event ?? {}
        emit('hotkey-released', { id: id ?? 'dictation', durationMs: durationMs ?? 0, releasedAt: undefined })
        return withLastSnapshot({})
      },
      devEmitFirstFrameSent(_page, { sessionId, sentAt }) {
        emit('first-frame-sent', { sessionId, sentAt: sentAt ?? Date.now() })
        return withLastSnapshot({})
      },
      devEmitAsrPartial(_page, { sessionId, text }) {
        emit('asr-partial', { sessionId, text: text ?? '测试' })
        return withLastSnapshot({})
      },
    } satisfies RequestHandlers),

    // Unlike the handlers above, this one and `devEmitWsClose` are not wrapped in
    // `onlyInAutomationMode`.
    devEmitAsrReady(_page, { sessionId, wsConnectedAt, startFrameSentAt, readyAt }) {
      // Read once, so that times left out are equal: with none given, the start frame and ready
      // are 0 ms apart.
      const now = Date.now()
      emit('asr-ready', {
        sessionId,
        wsConnectedAt: wsConnectedAt ?? now,
        startFrameSentAt: startFrameSentAt ?? now,
        readyAt: readyAt ?? now,
      })
      return withLastSnapshot({})
    },
    devEmitWsClose(_page, { sessionId, code, reason }) {
      // `??` replaces only a missing reason, so an empty one is sent as it is.
      emit('ws-close', { sessionId, code: code ?? 0, reason: reason ?? 'connection_error' })
      return withLastSnapshot({})
    },
  } satisfies RequestHandlers
}
