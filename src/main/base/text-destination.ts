// Features that take the text of some dictations, in place of the application in front of the user. Each says so in its
// `Feature` record; the dictation stops in the same way for all of them.
import type { DictationSession, SessionAction } from '#shared/dictation/records'
import type { Feature } from './feature'

export interface TextDestination {
  /** The dictations whose text it takes. */
  action: SessionAction
  /** Whoever looks at it while they stop a plain dictation speaks to it. */
  isInFront?(): boolean
  /**
   * The session is over: the next one may begin meanwhile. A failed dictation never comes here. Its recording is deleted
   * afterwards, unless the history keeps it.
   */
  take(dictated: DictatedText): Promise<void>
}

/** What was said, in the speaker's own words. */
export interface DictatedText {
  /** As polished as it could be had; empty when nobody spoke. */
  text: string
  /** False once another dictation has begun, the application ends, or the user wants nothing more of this one. */
  isCurrent(): boolean
  /** For whoever can't use the text after all: the history keeps it with its sound. */
  keepInHistory(): Promise<void>
}

export function textDestinationsOf(features: readonly Feature[]): TextDestination[] {
  return features.flatMap(({ textDestination }) => textDestination ?? [])
}

/** Null when the text goes where the dictation itself brings it. */
export function chooseTextDestination(
  destinations: readonly TextDestination[],
  { purpose, action, selectionSource }: Pick<DictationSession, 'purpose' | 'action' | 'selectionSource'>,
): TextDestination | null {
  // The note editor waits for its selection, whatever key was pressed meanwhile.
  if (selectionSource === 'note-editor') return null
  const isPlain = purpose === 'dictation' && action === 'insert'
  const chosen = destinations.find(other => other.action === action || (isPlain && other.isInFront?.()))
  return chosen ?? null
}
