// Limits of to-dos, for pages and the main process. Importing them doesn't load the validation library.

export const MAX_TODO_TITLE_CHARACTERS = 256
export const MAX_TODO_NOTES_CHARACTERS = 4000
export const MAX_INFERENCE_TEXT_CHARACTERS = 4000

export const EARLIEST_REMINDER = '1970-01-01T00:00:00.000Z'
export const LATEST_REMINDER = '2100-01-01T00:00:00.000Z'

/** Counts code points, as the back end does: a simple emoji counts as one character. */
export function countCharacters(text: string): number {
  return [...text].length
}
