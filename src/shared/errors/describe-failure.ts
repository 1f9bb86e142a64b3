const MOST_PLACES = 4

/**
 * What a log that users send to others may hold of a failure: its code, that of its cause, and where in our code it came
 * about. Its text may be what the user wrote.
 */
export function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return codeIn(error) ?? 'unknown'
  const places = error.stack?.replace(error.message, '').split('\n').flatMap(placeIn).slice(0, MOST_PLACES)
  return places?.length ? `${codesOf(error)} (${places.join(' < ')})` : codesOf(error)
}

function codesOf(error: Error & { code?: unknown }): string {
  const code = codeIn(error.code) ?? codeIn(error.name) ?? 'Error'
  return error.cause instanceof Error ? `${code}/${codesOf(error.cause)}` : code
}

/** A single word such as `ENOSPC` or `polish_failed`, or a number: nothing that somebody said. */
export function codeIn(value: unknown): string | undefined {
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  return typeof value === 'string' && /^[\w.:-]{1,60}$/.test(value) ? value : undefined
}

/**
 * Of a line of the stack: the function, and the file that we write, or for a page the one that the build makes. Other lines
 * there are of a text.
 */
function placeIn(line: string): string[] {
  const [, frame = ''] = /^ *at (?:async |new )*(.+)/.exec(line) ?? []
  const [, file] = /.*\b((?:src|platform|assets)\/[\w./-]+\.\w+(?::\d+)*)/.exec(frame) ?? []
  const [, name] = /^([\w.#$]+) \(/.exec(frame) ?? []
  return file ? [name ? `${name} ${file}` : file] : []
}
