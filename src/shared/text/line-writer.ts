interface List {
  /** Number of the list's next item; `null` for a list without numbers. */
  next: number | null
  /** Blanks before each line of an item except the first one. */
  indent: string
}

/**
 * Writes plain text line by line: lists with their signs, and each table row in one line with tabs between
 * the cells.
 */
export class LineWriter {
  readonly #lines: string[] = []
  readonly #lists: List[] = []
  /** The line that is being written; `null` between two lines. */
  #line: string | null = null
  /** Written before the next text, such as the sign of a list item. */
  #start = ''
  #isInRow = false

  /** Whether the next text begins a new line or a new cell of a table row. */
  get isBetweenLines(): boolean {
    return this.#line === null || (this.#isInRow && this.#line.endsWith('\t'))
  }

  write(text: string): void {
    const indented = this.#indent ? text.replaceAll('\n', `\n${this.#indent}`) : text
    this.#line = (this.#line ?? '') + this.#start + indented
    this.#start = ''
  }

  /**
   * Ends the current line. An empty line is kept, except at the start of the text and after another empty
   * one. In a table row, only puts a blank between two texts.
   */
  endLine(): void {
    if (this.#isInRow) {
      if (this.#line && !this.#line.endsWith('\t')) this.#start ||= ' '
      return
    }
    this.write('')
    const line = this.#line!.trimEnd()
    if (line || this.#lines.at(-1)) this.#lines.push(line)
    this.#line = null
    this.#start = this.#indent
  }

  /** Like `endLine`, but without effect at the start of a line or of a table cell. */
  endOpenLine(): void {
    if (!this.isBetweenLines) this.endLine()
  }

  beginList(firstNumber: number | null): void {
    this.#lists.push({ next: firstNumber, indent: this.#indent })
  }

  /** Starts a list item. Without a list around it, the item is written as an ordinary line. */
  beginItem(checkbox: string): void {
    const list = this.#lists.at(-1)
    if (!list) return
    const sign = list.next === null ? '- ' : `${list.next++}. `
    const outerIndent = this.#lists.at(-2)?.indent ?? ''
    list.indent = outerIndent + ' '.repeat(sign.length)
    this.#start = (this.#isInRow ? this.#start : outerIndent) + sign + checkbox
  }

  endList(): void {
    this.#lists.pop()
    if (!this.#isInRow) this.#start = this.#indent
  }

  beginRow(): void {
    this.#isInRow = true
  }

  endCell(): void {
    this.#start = ''
    this.write('\t')
  }

  endRow(): void {
    this.#isInRow = false
    this.endLine()
  }

  toString(): string {
    this.endOpenLine()
    return this.#lines.join('\n')
  }

  get #indent(): string {
    return this.#lists.at(-1)?.indent ?? ''
  }
}
