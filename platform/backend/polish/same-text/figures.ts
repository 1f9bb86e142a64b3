import type { TextChange } from './text-changes'

const LIST_SIGN = /^\s*(\d+)[.)]\s/gm
const CHINESE = /\p{sc=Han}/u
/** "Half past three" is 3:30. */
const PART = /^(?:half|quarter|dozen|halb|viertel|半|刻)$/

export const isFigure = (word: string) => /^\d/.test(word)

export function keepsFigures(
  changes: TextChange[],
  before: string[],
  after: string[],
  text: string,
): boolean {
  const said = before.filter(isFigure)
  const written = after.filter(isFigure)
  if (said.join('') === written.join('') || before.some(word => PART.test(word))) return true
  const listed = new Set([...text.matchAll(LIST_SIGN)].map(([, number]) => number!))
  // "At three, no, at four" leaves one that was said.
  const left = written.length < said.length ? new Set(said) : new Set()
  return changes.every(({ gone, came }) => {
    const figures = came.filter(word => isFigure(word) && !listed.has(word))
    if (figures.every(figure => left.has(figure))) return true
    const earlier = gone.filter(isFigure)
    // The numbers of other languages are known by their place alone.
    const isFromWords = earlier.length === 0 && gone.some(word => !CHINESE.test(word))
    return isFromWords || figures.join('') === earlier.join('')
  })
}
