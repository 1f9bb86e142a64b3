// What a to-do may hold, for pages too: the validator stays with the records.

export const MAX_TODO_TITLE_CHARACTERS = 256
export const MAX_TODO_NOTES_CHARACTERS = 4000
export const MAX_INFERENCE_TEXT_CHARACTERS = 4000

export const EARLIEST_REMINDER = '1970-01-01T00:00:00.000Z'
export const LATEST_REMINDER = '2100-01-01T00:00:00.000Z'

/** An emoji of one code point counts as one, as the service counts it. */
export function countCharacters(text: string): number {
  return [...text].length
}
