// How a dictation looks to the pages: a start that is under way shows at once, and the HUD lets go of a session
// that it has already said everything about.

import type { DictationSession } from '#shared/dictation/records'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import type { AppSnapshot } from '#shared/snapshot/records'
import { sendEncodedSnapshot } from './snapshot-encoders'
import { mainState } from './state'

/** The members of a snapshot that the view changes. */
export type SessionView = Pick<
  AppSnapshot,
  'activeSession' | 'lastResult' | 'partialText' | 'partialRawText' | 'sessionRejected' | 'hudNotice'
>

/** A pending start takes the place of the session before it, with its result and notice. */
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

/** The HUD goes away while the text of this session is still being inserted. The caller broadcasts. */
export function dismissHudSession(sessionId: string): void {
  mainState.hudDismissedSessionId = sessionId
}

const isDismissed = (session: DictationSession | null) =>
  session !== null && session.sessionId === mainState.hudDismissedSessionId
