interface List {
  /** The number of its next item; null for a list without numbers. */
  next: number | null
  /** Stands before each line of an item but the first. */
  indent: string
}

/** Writes the lines of a text, lists with their signs, and each row of a table in one line. */
export class LineWriter {
  readonly #lines: string[] = []
  readonly #lists: List[] = []
  /** Null between two lines. */
  #line: string | null = null
  /** Comes before the next text. */
  #start = ''
  #isInRow = false

  /** Or between two cells. */
  get isBetweenLines(): boolean {
    return this.#line === null || (this.#isInRow && this.#line.endsWith('\t'))
  }

  write(text: string): void {
    const indented = this.#indent ? text.replaceAll('\n', `\n${this.#indent}`) : text
    this.#line = (this.#line ?? '') + this.#start + indented
    this.#start = ''
  }

  /** Ends a line, which may be empty. Of several empty ones the first stays. */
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

  /** Ends the line that was begun, if one was. */
  leaveLine(): void {
    if (!this.isBetweenLines) this.endLine()
  }

  beginList(firstNumber: number | null): void {
    this.#lists.push({ next: firstNumber, indent: this.#indent })
  }

  /** Without a list around it, an item is a line like any other. */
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
    this.leaveLine()
    return this.#lines.join('\n')
  }

  get #indent(): string {
    return this.#lists.at(-1)?.indent ?? ''
  }
}
