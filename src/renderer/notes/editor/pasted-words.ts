import { Fragment, type Node, Slice } from '@tiptap/pm/model'

/**
 * How far from its expected place a text is looked for in the copied plain text, in letters. That text can also
 * have descriptions of pictures, or lack what the page hides.
 */
const REACH = 10_000

/**
 * Separates words that only the style sheet of a web page keeps apart, such as the columns of a menu: in its HTML
 * alone, they are one word. The plain text that the browser has copied with it has blanks there.
 */
export function separateWords({ content, openStart, openEnd }: Slice, copiedText: string): Slice {
  const findMissing = blankFinder(copiedText)
  const read = (part: Fragment, parent?: Node): Fragment =>
    part.firstChild?.isInline
      ? separateLine(part, findMissing, parent?.type.spec.code === true)
      : Fragment.from(part.content.map(node => node.copy(read(node.content, node))))
  return new Slice(read(content), openStart, openEnd)
}

function separateLine(line: Fragment, findMissing: BlankFinder, isCode: boolean): Fragment {
  const { schema } = line.firstChild!.type
  const missing = findMissing(line.textBetween(0, line.size, '', '\n'), isCode)
  const parts: Node[] = []
  let next = 0
  line.forEach((node, offset) => {
    let start = 0
    for (; next < missing.length && missing[next]!.place < offset + node.nodeSize; next++) {
      const { place, isLineBreak } = missing[next]!
      if (place > offset + start) parts.push(node.cut(start, place - offset))
      parts.push(isLineBreak && !isCode ? schema.node('hardBreak') : schema.text(isLineBreak ? '\n' : ' '))
      start = place - offset
    }
    parts.push(start > 0 ? node.cut(start) : node)
  })
  return Fragment.from(parts)
}

interface MissingBlank {
  place: number
  isLineBreak: boolean
}
type BlankFinder = (text: string, isCode: boolean) => MissingBlank[]

/**
 * Returns a function that finds the places in a text where only the copied plain text has a blank. In code, it
 * finds missing line breaks.
 */
function blankFinder(copiedText: string): BlankFinder {
  const copiedLetters = withoutBlanks(copiedText)
  /** The blanks in the copied text, by the number of letters before them. */
  const blanks = new Map<number, string>()
  let letterCount = 0
  for (const [part] of copiedText.matchAll(/\s+|\S+/g)) {
    if (part.trim()) letterCount += part.length
    else blanks.set(letterCount, part)
  }

  let expected = 0
  /** Finds letters at the expected place, or else between two blanks nearby: "and on" doesn't have the word "do". */
  const findNear = (letters: string): number => {
    if (copiedLetters.startsWith(letters, expected)) return expected
    const isBetweenWords = (place: number) =>
      place === 0 || place === copiedLetters.length || blanks.has(place)
    for (const from of [expected, Math.max(0, expected - REACH)]) {
      const near = copiedLetters.slice(from, expected + REACH + letters.length)
      for (let place = near.indexOf(letters); place >= 0; place = near.indexOf(letters, place + 1)) {
        const start = from + place
        if (isBetweenWords(start) && isBetweenWords(start + letters.length)) return start
      }
    }
    return -1
  }

  const findMissing: BlankFinder = (text, isCode) => {
    const letters = withoutBlanks(text)
    if (!letters) return []
    const start = findNear(letters)
    if (start < 0) {
      // Something else differs, too, such as the value of an input field. So this looks at one word at a time.
      const words = [...text.matchAll(/\S+/g)]
      if (words.length < 2) return []
      return words.flatMap(({ 0: word, index }) =>
        findMissing(word, isCode).map(blank => ({ ...blank, place: blank.place + index })),
      )
    }
    expected = start + letters.length
    const missing: MissingBlank[] = []
    let letter = start
    let place = 0
    for (const { index } of text.matchAll(/\S/g)) {
      const copied = (letter > start && blanks.get(letter)) || ''
      const isLineBreak = copied.includes('\n')
      const isMissing = isCode ? isLineBreak && !text.slice(place, index).includes('\n') : index === place
      if (copied && isMissing) missing.push({ place, isLineBreak })
      place = index + 1
      letter++
    }
    return missing
  }
  return findMissing
}

/** Leaves out all blanks, and the case of letters, which a style sheet can change, too. */
function withoutBlanks(text: string): string {
  // Only "İ" would get longer in lower case.
  return text.replace(/\s+/g, '').replaceAll('İ', 'i').toLowerCase()
}
