const PAUSE_MS = 800
const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })

type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>

/** Keyboard navigation in a menu: arrow keys, Home, End, and the first letters of a label. */
export class ListKeys {
  #typed = ''
  #lastLetter = Number.NEGATIVE_INFINITY

  /** Index of the item that a key selects, `undefined` for other keys. `current` is -1 for no selection. */
  follow(pressed: Key, labels: string[], current: number): number | undefined {
    const { key, ctrlKey, metaKey, altKey } = pressed
    const last = labels.length - 1
    if (key === 'ArrowDown') return Math.min(current + 1, last)
    if (key === 'ArrowUp') return Math.max(current - 1, 0)
    if (key === 'Home') return 0
    if (key === 'End') return last
    // Space chooses the selected item, unless the user is typing a label that contains a space.
    if (key === ' ' && !this.#isTyping()) return undefined
    const isLetter = [...key].length === 1 && !ctrlKey && !metaKey && !altKey
    return isLetter ? this.#search(key, labels, current) : undefined
  }

  #isTyping(): boolean {
    return performance.now() - this.#lastLetter < PAUSE_MS
  }

  /**
   * Finds the item whose label begins with the letters typed so far. Accents may be left out. Repeating a
   * letter goes through all labels that begin with it.
   */
  #search(letter: string, labels: string[], current: number): number {
    this.#typed = this.#isTyping() ? this.#typed + letter : letter
    this.#lastLetter = performance.now()
    const isRepeated = [...this.#typed].every(typed => typed === letter)
    const wanted = isRepeated ? letter : this.#typed
    const first = isRepeated ? current + 1 : Math.max(current, 0)
    const places = labels.map((_, step) => (first + step) % labels.length)
    return places.find(place => compare(labels[place]!.slice(0, wanted.length), wanted) === 0) ?? current
  }
}
