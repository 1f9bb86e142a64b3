// Applies events of the runtime program to the session state that pages show.
import type { DictationSession } from '#shared/dictation/records'
import type { WireEvents } from '#shared/runtime/events'

export interface ProjectedSession<Session = DictationSession> {
  activeSession: Session | null
  /** All text recognised so far. */
  activePartialText: string | null
  /** The last part of the recognised text, which may still change. */
  activePartialRawText: string | null
}

type MinimalSession = Pick<DictationSession, 'sessionId' | 'state'>

/** Stores newly recognised text. Returns true if the text has changed and pages should show it. */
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

/** Changes the state of the session from starting to recording. Returns false if it wasn't starting. */
export function markSessionRecording<Session extends MinimalSession>(
  state: Pick<ProjectedSession<Session>, 'activeSession'>,
  sessionId: string,
): boolean {
  const { activeSession } = state
  if (activeSession?.sessionId !== sessionId || activeSession.state !== 'starting') return false
  state.activeSession = { ...activeSession, state: 'recording' }
  return true
}
