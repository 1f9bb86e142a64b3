// How what the runtime program reports shows in a record of the session's state.
import type { DictationSession } from '#shared/dictation/records'
import type { WireEvents } from '#shared/runtime/events'

export interface ProjectedSession<Session = DictationSession> {
  activeSession: Session | null
  /** Everything recognised so far. */
  activePartialText: string | null
  /** The end of it that may still change. */
  activePartialRawText: string | null
}

type MinimalSession = Pick<DictationSession, 'sessionId' | 'state'>

/** True when there is something new to show. */
export function applyPartialTextUpdate(
  state: ProjectedSession<MinimalSession>,
  { sessionId, visibleText, partialText }: WireEvents['asr-visible'],
): boolean {
  const { activeSession } = state
  if (activeSession?.sessionId !== sessionId || activeSession.state !== 'recording') return false
  if (state.activePartialText === visibleText && state.activePartialRawText === partialText) return false
  state.activePartialText = visibleText
  state.activePartialRawText = partialText
  return true
}

/** False when this session was not waiting for it. */
export function markSessionRecording<Session extends MinimalSession>(
  state: Pick<ProjectedSession<Session>, 'activeSession'>,
  sessionId: string,
): boolean {
  const { activeSession } = state
  if (activeSession?.sessionId !== sessionId || activeSession.state !== 'starting') return false
  state.activeSession = { ...activeSession, state: 'recording' }
  return true
}
