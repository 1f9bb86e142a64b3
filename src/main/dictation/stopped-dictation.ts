// The data of a dictation from its stop until its text is delivered.
import type { DictationSession } from '#shared/dictation/records'
import type { UserSettings } from '#shared/settings/schema'
import type { Dictation } from '../base/dictation'
import type { SessionStopOptions } from '../base/dictation-records'
import type { RequestTokens } from '../base/host'
import type { TextDestination } from '../base/text-destination'
import type { PolishTask } from './backend/polish'
import { closedWithError, type PolishStreamState } from './backend/polish-state'
import type { StopLog } from './stop-log'

/** What is known immediately when the dictation is stopped. */
export interface StopMoment {
  readonly dictation: Dictation
  readonly sessionId: string
  /** The state of the session at the moment of the stop. */
  readonly session: DictationSession
  /** The feature that takes the text; `null` when the text goes to an application, a page or a note. */
  readonly destination: TextDestination | null
  readonly options: SessionStopOptions
  /** The text on the clipboard at the stop. Read early, so that the insertion needn't wait for it. */
  readonly clipboardBefore: Promise<string>
  readonly log: StopLog
}

export interface StoppedDictation extends StopMoment {
  readonly settings: UserSettings
  /** The user's tokens. `null` when no user is signed in: then the recognised text isn't polished. */
  readonly tokens: RequestTokens | null
  readonly task: PolishTask
  /** True when the user dictates an instruction, and the back end writes the text that it asks for. */
  readonly isWriting: boolean
  /** True when the text replaces a selection in the application's note editor, which inserts it itself. */
  readonly isNoteEdit: boolean
  /** The polished text and its errors. Complete once `requestResult` has resolved. */
  readonly stream: PolishStreamState
}

/**
 * Whether polishing failed, so that the recognised text is used instead. An incomplete polished text is not
 * used, because words would be missing.
 */
export function polishFailed({ tokens, stream }: StoppedDictation): boolean {
  return tokens !== null && !stream.full && (stream.error !== null || closedWithError(stream))
}
