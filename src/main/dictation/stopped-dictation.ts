// What is known of a dictation on its way to a text, from the click that stopped it on.
import type { DictationSession } from '#shared/dictation/records'
import type { UserSettings } from '#shared/settings/schema'
import type { Dictation } from '../base/dictation'
import type { SessionStopOptions } from '../base/dictation-records'
import type { RequestTokens } from '../base/host'
import type { TextDestination } from '../base/text-destination'
import type { PolishTask } from './backend/polish'
import { type PolishStreamState, wasCut } from './backend/polish-state'
import type { StopLog } from './stop-log'

/** What can be said of a stop at once. */
export interface StopMoment {
  readonly dictation: Dictation
  readonly sessionId: string
  /** As it was at the stop. */
  readonly session: DictationSession
  /** The feature that takes the text, or null when it goes where the dictation itself brings it. */
  readonly destination: TextDestination | null
  readonly options: SessionStopOptions
  /** Read while the text is on its way, which the insertion would have to wait for otherwise. */
  readonly clipboardBefore: Promise<string>
  readonly log: StopLog
}

export interface StoppedDictation extends StopMoment {
  readonly settings: UserSettings
  /** Null when nobody is signed in: then there is no polish, only what was recognised. */
  readonly tokens: RequestTokens | null
  readonly task: PolishTask
  /** The back end writes what was asked for, instead of writing down what was said. */
  readonly isWriting: boolean
  /** A selection in the application's own note editor, which puts the text in its place itself. */
  readonly isNoteEdit: boolean
  /** Grows until the stop is answered. */
  readonly stream: PolishStreamState
}

/** The polish has failed. Half of it would stand in place of all that was said. */
export function isLeftAsSpoken({ tokens, stream }: StoppedDictation): boolean {
  return tokens !== null && !stream.full && (stream.error !== null || wasCut(stream))
}
