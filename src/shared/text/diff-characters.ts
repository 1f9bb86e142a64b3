/**
 * Finds the difference between two texts by setting aside their common beginning and end and
 * comparing only the middles. A table of longest common subsequences is walked backwards to give
 * steps of one character, which are then joined into segments. The equal and deleted segments
 * together always give the old text, the equal and inserted ones the new text.
 */
export interface DiffSegment {
  type: 'equal' | 'insert' | 'delete'
  text: string
}

/** Changed parts whose comparison needs a larger table are returned as one deletion and one insertion. */
export const DIFF_CELL_LIMIT = 262_144

/** Compares two texts character by character. Neighbouring segments have different types. */
export function diffCharacters(oldText: string, newText: string): DiffSegment[] {
  // Splits by code points, so that 👍 and 👎, which share their first UTF-16 unit, are replaced
  // whole.
  const before = [...oldText]
  const after = [...newText]
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  // The bound keeps the end from overlapping the beginning: for "aa" and "aaa", `start` is 2 and
  // nothing is left to match here.
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++

  const oldMiddle = before.slice(start, before.length - end)
  const newMiddle = after.slice(start, after.length - end)
  return joined([
    { type: 'equal', text: before.slice(0, start).join('') },
    ...diffMiddles(oldMiddle, newMiddle),
    { type: 'equal', text: before.slice(before.length - end).join('') },
  ])
}

function diffMiddles(before: string[], after: string[]): DiffSegment[] {
  const isLarge = (before.length + 1) * (after.length + 1) > DIFF_CELL_LIMIT
  if (isLarge || before.length === 0 || after.length === 0) {
    return [
      { type: 'delete', text: before.join('') },
      { type: 'insert', text: after.join('') },
    ]
  }
  const width = after.length + 1
  const common = commonLengths(before, after, width)
  const steps: DiffSegment[] = []
  let row = before.length
  let column = after.length
  while (row > 0 || column > 0) {
    if (row > 0 && column > 0 && before[row - 1] === after[column - 1]) {
      steps.push({ type: 'equal', text: before[--row]! })
      column--
    } else if (
      column > 0 &&
      (row === 0 || common[row * width + column - 1]! >= common[(row - 1) * width + column]!)
    ) {
      // On a tie the insertion is taken first. As the steps are reversed afterwards, the deletion
      // then precedes it: "c" to "d" gives -c, +d.
      steps.push({ type: 'insert', text: after[--column]! })
    } else {
      steps.push({ type: 'delete', text: before[--row]! })
    }
  }
  return steps.reverse()
}

/** For each pair of beginnings of the two texts, the length of their longest common subsequence. */
function commonLengths(before: string[], after: string[], width: number): Uint32Array {
  // Row 0 and column 0 stay zero: an empty beginning has nothing in common with any other.
  const common = new Uint32Array((before.length + 1) * width)
  for (let row = 1; row <= before.length; row++) {
    for (let column = 1; column < width; column++) {
      const cell = row * width + column
      common[cell] =
        before[row - 1] === after[column - 1]
          ? common[cell - width - 1]! + 1
          : Math.max(common[cell - width]!, common[cell - 1]!)
    }
  }
  return common
}

function joined(steps: DiffSegment[]): DiffSegment[] {
  const segments: DiffSegment[] = []
  for (const { type, text } of steps) {
    const last = segments.at(-1)
    // Empty texts are dropped, so equal texts give one segment and two empty ones give none.
    if (last?.type === type) last.text += text
    else if (text) segments.push({ type, text })
  }
  return segments
}
