/**
 * Returns a positive number when `a` is newer, a negative one when `b` is. Only the first three numbers
 * count; a missing or invalid one is 0.
 */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [numbersOf(a), numbersOf(b)]
  return [0, 1, 2].map(place => (left[place] || 0) - (right[place] || 0)).find(Boolean) ?? 0
}

const numbersOf = (version: string) => version.split('.').map(Number)
