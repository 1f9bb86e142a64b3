import { mainState } from '../base/state'
import { recordingName } from './files'

/** The dictation under way still needs its files. */
export function activeRecordingSessionId(): string | null {
  const { activeSession } = mainState
  return activeSession && recordingName(activeSession.sessionId)
}
