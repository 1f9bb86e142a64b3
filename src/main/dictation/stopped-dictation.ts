// A dictation on its way to a text, from the click that stopped it on.
import type { DictationSession } from '#shared/dictation/records'
import type { UserSettings } from '#shared/settings/schema'
import type { SessionStopOptions } from '../base/dictation-records'
import type { RequestTokens } from '../base/host'
import type { TextDestination } from '../base/text-destination'
import type { PolishTask } from './backend/polish'
import { type PolishStreamState, wasCut } from './backend/polish-state'
import type { StopLog } from './stop-log'

export interface StoppedDictation {
  readonly sessionId: string
  /** As it was at the stop. */
  readonly session: DictationSession
  /** The feature that takes the text, or null when it goes where the dictation itself brings it. */
  readonly destination: TextDestination | null
  readonly options: SessionStopOptions
  readonly settings: UserSettings
  /** Null when nobody is signed in: then there is no polish, only what was recognised. */
  readonly tokens: RequestTokens | null
  readonly task: PolishTask
  /** The back end writes what was asked for, instead of writing down what was said. */
  readonly isWriting: boolean
  /** A selection in the application's own note editor, which puts the text in its place itself. */
  readonly isNoteEdit: boolean
  /** What the user saw of their words when they stopped. */
  readonly spokenText: string
  /** Read while the text is on its way, which the insertion would have to wait for otherwise. */
  readonly clipboardBefore: Promise<string>
  /** Grows until the stop is answered. */
  readonly stream: PolishStreamState
  readonly log: StopLog
  /** False once the user has cancelled or begun anew: what is left of this dictation changes nothing any more. */
  isCurrent(): boolean
  /** The computer gets its sound back. Nobody waits for it, and a newer dictation keeps its silence. */
  releaseMute(): void
}

/** What can be said of a stop at once. */
export type StopMoment = Pick<
  StoppedDictation,
  | 'session'
  | 'destination'
  | 'options'
  | 'log'
  | 'spokenText'
  | 'clipboardBefore'
  | 'isCurrent'
  | 'releaseMute'
>

export function hasPolishFailed({ tokens, stream }: StoppedDictation): boolean {
  return tokens !== null && !stream.full && (stream.error !== null || wasCut(stream))
}

/** Nothing of the polish has come. */
export function isLeftAsSpoken(dictation: StoppedDictation): boolean {
  return hasPolishFailed(dictation) && !dictation.stream.accumulated
}
