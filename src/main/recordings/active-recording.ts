import { mainState } from '../base/state'
import { recordingName } from './files'

/** The name of the running dictation's recording, which must not be deleted. `null` when there is none. */
export function activeRecordingSessionId(): string | null {
  const { activeSession } = mainState
  return activeSession && recordingName(activeSession.sessionId)
}
