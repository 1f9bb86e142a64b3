/** Messages between the back end and the program that recognises speech. */

export type ToRecogniser =
  | { speaker: number; sound: Int16Array }
  /** The user has stopped speaking: recognise the rest. */
  | { speaker: number; ends: 'finished' }
  /** The text is no longer needed: stop recognising. */
  | { speaker: number; ends: 'stopped' }

export type FromRecogniser =
  | 'loaded'
  | { speaker: number; partial: string }
  | { speaker: number; final: string }
  /** Number of pieces of sound that the program has handled, so that it can take more. */
  | { speaker: number; taken: number }
  /** The last message about a dictation: all of it is recognised. */
  | { speaker: number; done: true }
