import type { ApplicationWindow } from './windows'

/** Sentences in these scripts follow each other without a space. */
const WITHOUT_SPACES = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Bopomofo}]/u
const LETTER = /[\p{L}\p{N}]/u
/**
 * Matches a text that is continued without a space: it ends with a space, an opening bracket or quote, or in
 * the middle of an address or a hyphenated word.
 */
const ENDS_APART = /[\s\p{Ps}\p{Pi}@#/\\_=]$|\S-$|(^|\s)["']$/u
const BEGINS_APART = /^[\s.,;:!?…)]/

/** This many characters before the cursor are enough to tell how a text ends. */
export const LENGTH_OF_END = 20

/** Fewer typed characters don't count as text: one letter may have been a command, as in mail programs. */
const LEAST_TYPED = 2

/** Remembers how the text before the cursor ends, until the cursor may have moved or the text changed. */
export class TextAtCursor {
  #windowId = 0
  #end: string[] = []
  #isOnlyTyped = false

  /** Remembers a text that this program has inserted. */
  remember(text: string, { id }: ApplicationWindow): void {
    this.#windowId = id
    this.#end = [...text].slice(-LENGTH_OF_END)
    this.#isOnlyTyped = false
  }

  /**
   * Takes note of typed text without storing it, for the user's privacy. Each character is kept as a space if
   * the next text can follow it without one, and as "a" otherwise.
   */
  type(text: string, { id }: ApplicationWindow): void {
    if (this.#windowId !== id) this.forget()
    this.#windowId = id
    for (const character of text) {
      if (this.#end.length === 0) this.#isOnlyTyped = true
      const isApart = ENDS_APART.test([...this.#end, character].join(''))
      this.#end = [...this.#end, isApart ? ' ' : 'a'].slice(-LENGTH_OF_END)
    }
  }

  eraseLast(): void {
    this.#end.pop()
  }

  forget(): void {
    this.#end = []
  }

  in({ id }: ApplicationWindow): string {
    const isUnknown = this.#windowId !== id || (this.#isOnlyTyped && this.#end.length < LEAST_TYPED)
    return isUnknown ? '' : this.#end.join('')
  }
}

/** Adds a space before the text where it would stick to the text before the cursor. */
export function continueText(before: string, text: string): string {
  return needSpace(before, text) ? ` ${text}` : text
}

/**
 * Removes the full stop after a single sentence, for a text that fills a field: a file would be called "My
 * report..txt".
 */
export const asName = (text: string) => text.replace(/^([^.!?。！？\n]+)[.。]$/, '$1')

function needSpace(before: string, after: string): boolean {
  if (!before || ENDS_APART.test(before) || !after || BEGINS_APART.test(after)) return false
  const isLetter = (character: string) => LETTER.test(character)
  const neighbours = [[...before].findLast(isLetter), [...after].find(isLetter)]
  return !neighbours.some(letter => letter && WITHOUT_SPACES.test(letter))
}
