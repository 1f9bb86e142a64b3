/** Compares plain values by content. A member that is missing equals one that is undefined, not null. */
export function deepEqual(first: unknown, second: unknown): boolean {
  if (first === second) return true
  if (Array.isArray(first) && Array.isArray(second)) {
    return first.length === second.length && first.every((item, index) => deepEqual(item, second[index]))
  }
  if (!isRecord(first) || !isRecord(second)) return false
  return (
    Object.keys(first).every(key => deepEqual(first[key], second[key])) &&
    Object.keys(second).every(key => Object.hasOwn(first, key) || second[key] === undefined)
  )
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
