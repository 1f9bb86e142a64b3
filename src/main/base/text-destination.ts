// Features that take the text of some dictations, instead of the focused application: the agent and the
// parallel search. Each has a `textDestination` in its `Feature` record, and dictations for all of them stop
// in the same way.
import type { DictationSession, SessionAction } from '#shared/dictation/records'
import type { Feature } from './feature'

export interface TextDestination {
  /** Dictations whose text is for this feature have this value as their `action`. */
  action: SessionAction
  /**
   * True when the feature's window is focused. If the user stops a plain dictation then, the feature gets its
   * text, too.
   */
  isInFront?(): boolean
  /**
   * Called with the text when the dictation has ended; the next one may begin meanwhile. It isn't called for
   * failed dictations. The recording is deleted afterwards, unless `keepInHistory` was called.
   */
  take(dictated: DictatedText): Promise<void>
}

/** What the user has said, in their own words. */
export interface DictatedText {
  /** The text, polished if that succeeded; empty when the user said nothing. */
  text: string
  /**
   * Returns whether this is still the latest dictation. False also once the runtime program has crashed, and
   * when the application is quitting.
   */
  isCurrent(): boolean
  /** Saves the text and the recording in the history. To be called when the feature can't use the text. */
  keepInHistory(): Promise<void>
}

export function textDestinationsOf(features: readonly Feature[]): TextDestination[] {
  return features.flatMap(({ textDestination }) => textDestination ?? [])
}

/**
 * Returns the feature that takes the text of a session; `null` when the text is delivered in the usual way.
 */
export function chooseTextDestination(
  destinations: readonly TextDestination[],
  { purpose, action, selectionSource }: Pick<DictationSession, 'purpose' | 'action' | 'selectionSource'>,
): TextDestination | null {
  // A voice edit in the note editor has to return its text there, whichever key has stopped it.
  if (selectionSource === 'note-editor') return null
  const isPlain = purpose === 'dictation' && action === 'insert'
  const chosen = destinations.find(other => other.action === action || (isPlain && other.isInFront?.()))
  return chosen ?? null
}
