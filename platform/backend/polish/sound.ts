// Compares words by their sound, roughly and as English is pronounced.

const VOWEL = /[aeiouy]/
/**
 * Spellings and the sounds that they stand for. Capitals are sounds that are mostly spelled with two letters.
 */
const SPELLINGS: [RegExp, string][] = [
  [/^[kg]n/, 'n'],
  [/^wr/, 'r'],
  [/ph/g, 'f'],
  [/tch|cz|ch(?![rl])/g, 'C'],
  [/sch|sh|sz|ti(?=on)/g, 'S'],
  [/zh|rz|j|dg(?=e)/g, 'J'],
  [/th/g, 'T'],
  [/c(?=[eiy])/g, 's'],
  [/ck|[cq]/g, 'k'],
  [/x/g, 'ks'],
  [/ng(?![aeiou])/g, 'n'],
  [/gh(?=t|$)|(?<=[aeiou])[hw](?![aeiou])|(?<=[^aeiou]{2})e$/g, ''],
  [/(.)\1+/g, '$1'],
]
const AKIN = new Set(
  ['pb', 'td', 'tT', 'dT', 'kg', 'kC', 'fv', 'vw', 'bv', 'fT', 'sz', 'sS', 'sC', 'zS', 'zJ', 'SC', 'SJ', 'CJ']
    .concat('gJ', 'yJ', 'mn')
    .flatMap(([first, second]) => [`${first}${second}`, `${second}${first}`]),
)

export function soundOf(words: string): string {
  const letters = words
    .normalize('NFD')
    .toLowerCase()
    .replace(/ø/g, 'o')
    .replace(/ł/g, 'l')
    .replace(/[^\p{L}\p{N}]/gu, '')
  return SPELLINGS.reduce((sound, [spelling, heard]) => sound.replace(spelling, heard), letters)
}

/**
 * The difference between two sounds: 0 when they are the same, 1 or more when they have nothing in common.
 */
export function soundsApart(sound: string, other: string): number {
  let row = [0]
  for (const heard of other) row.push(row.at(-1)! + weightOf(heard))
  const whole = row.at(-1)!
  for (const heard of sound) {
    const next = [row[0]! + weightOf(heard)]
    for (const [index, wanted] of [...other].entries()) {
      next.push(
        Math.min(
          row[index + 1]! + weightOf(heard),
          next[index]! + weightOf(wanted),
          row[index]! + exchange(heard, wanted),
        ),
      )
    }
    row = next
  }
  return row.at(-1)! / whole
}

export const beginAlike = (sound: string, other: string) => exchange(sound[0]!, other[0]!) < 1

const weightOf = (heard: string) => (VOWEL.test(heard) || heard === 'h' || heard === 'w' ? 0.4 : 1)

function exchange(heard: string, wanted: string): number {
  if (heard === wanted) return 0
  if (VOWEL.test(heard) && VOWEL.test(wanted)) return 0.25
  return AKIN.has(heard + wanted) ? 0.4 : 1
}
