/** What the back end and the program that recognises speech say to each other. */

export type ToRecogniser =
  | { speaker: number; sound: Int16Array }
  /** All was said: the rest of the text is wanted. */
  | { speaker: number; ends: 'finished' }
  /** Nobody wants the text any more. */
  | { speaker: number; ends: 'stopped' }

export type FromRecogniser =
  | 'loaded'
  | { speaker: number; partial: string }
  | { speaker: number; final: string }
  /** How many pieces of sound it has taken in, and can do with more. */
  | { speaker: number; taken: number }
  /** Its last message. */
  | { speaker: number; done: true }
