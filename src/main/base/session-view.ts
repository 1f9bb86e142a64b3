// Adapts the session in snapshots to what the user should see: a dictation that is starting is shown at once,
// and the HUD hides a session that has nothing more to show.

import type { DictationSession } from '#shared/dictation/records'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import type { AppSnapshot } from '#shared/snapshot/records'
import { sendEncodedSnapshot } from './snapshot-encoders'
import { mainState } from './state'

/** The members of a snapshot that say what the user sees of the current dictation. */
export type SessionView = Pick<
  AppSnapshot,
  'activeSession' | 'lastResult' | 'partialText' | 'partialRawText' | 'sessionRejected' | 'hudNotice'
>

/** Shows a dictation that is starting in place of the previous one, its result and its notice. */
export function withPendingHudSession<View extends SessionView>(
  view: View,
  pending: DictationSession | null,
): View {
  if (view.activeSession || !pending) return view
  return {
    ...view,
    activeSession: { ...pending, captureBinding: 'pending' },
    lastResult: null,
    partialText: null,
    partialRawText: null,
    sessionRejected: false,
    hudNotice: null,
  }
}

export function hudSnapshotFor<View extends SessionView>(view: View): View {
  return isDismissed(view.activeSession)
    ? { ...view, activeSession: null }
    : withPendingHudSession(view, mainState.pendingHudSession)
}

export function sendHudSnapshot(snapshot: AppSnapshot): void {
  sendEncodedSnapshot(mainState.hudWindow, EVENT_CHANNELS.snapshot, hudSnapshotFor(snapshot))
}

export function hudShouldShow({ activeSession, hudNotice }: SessionView): boolean {
  const hasSession = activeSession !== null && !isDismissed(activeSession)
  return hasSession || mainState.pendingHudSession !== null || hudNotice !== null
}

/** Hides a session in the HUD while its text is still being inserted. The caller has to send the snapshot. */
export function dismissHudSession(sessionId: string): void {
  mainState.hudDismissedSessionId = sessionId
}

const isDismissed = (session: DictationSession | null) =>
  session !== null && session.sessionId === mainState.hudDismissedSessionId
