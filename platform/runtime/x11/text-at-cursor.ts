import type { ApplicationWindow } from './windows'

/** Sentences in these scripts follow each other without a space. */
const WITHOUT_SPACES = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Bopomofo}]/u
const LETTER = /[\p{L}\p{N}]/u
/** What opens something, or stands within a word or an address, belongs to what follows. */
const ENDS_APART = /[\s\p{Ps}\p{Pi}@#/\\_=]$|\S-$|(^|\s)["']$/u
const BEGINS_APART = /^[\s.,;:!?…)]/

/** So many signs tell how a text ends. */
export const LENGTH_OF_END = 20

/** One letter by itself may have been a command, as in mail programs. */
const LEAST_TYPED = 2

/** How the text before the cursor ends, until something may have moved the cursor or changed the text. */
export class TextAtCursor {
  #windowId = 0
  #end: string[] = []
  #isOnlyTyped = false

  /** It was put there. */
  remember(text: string, { id }: ApplicationWindow): void {
    this.#windowId = id
    this.#end = [...text].slice(-LENGTH_OF_END)
    this.#isOnlyTyped = false
  }

  /** What people type is nobody's business: of each sign is kept whether something can follow it without a space. */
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

/** The text as it has to be written there, lest two sentences stick together. */
export function continueText(before: string, text: string): string {
  return needSpace(before, text) ? ` ${text}` : text
}

/** What fills a field is no sentence: a file would be called "My report..txt". */
export const asName = (text: string) => text.replace(/^([^.!?。！？\n]+)[.。]$/, '$1')

function needSpace(before: string, after: string): boolean {
  if (!before || ENDS_APART.test(before) || !after || BEGINS_APART.test(after)) return false
  const isLetter = (character: string) => LETTER.test(character)
  const neighbours = [[...before].findLast(isLetter), [...after].find(isLetter)]
  return !neighbours.some(letter => letter && WITHOUT_SPACES.test(letter))
}
