const MOST_PLACES = 4

/**
 * Describes an error for the log: its code, the code of its cause, and where in the application's source code
 * it was thrown. Leaves out the message, since it may contain text of the user, and users send their logs to
 * others.
 */
export function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return codeIn(error) ?? 'unknown'
  const places = error.stack
    ?.replace(error.message, '')
    .split('\n')
    .flatMap(sourceLocationIn)
    .slice(0, MOST_PLACES)
  return places?.length ? `${codesOf(error)} (${places.join(' < ')})` : codesOf(error)
}

function codesOf(error: Error & { code?: unknown }): string {
  const code = codeIn(error.code) ?? codeIn(error.name) ?? 'Error'
  return error.cause instanceof Error ? `${code}/${codesOf(error.cause)}` : code
}

/**
 * Returns the value if it is a code: a number, a boolean, or a single word such as `ENOSPC` or
 * `polish_failed`. Any other text may be the user's.
 */
export function codeIn(value: unknown): string | undefined {
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  return typeof value === 'string' && /^[\w.:-]{1,60}$/.test(value) ? value : undefined
}

/**
 * Finds the function and the source file in one line of a stack trace; in a page's stack trace the file is
 * the bundled one. Returns nothing for lines of the error's message or of Node's own code.
 */
function sourceLocationIn(line: string): string[] {
  const [, frame = ''] = /^ *at (?:async |new )*(.+)/.exec(line) ?? []
  const [, file] = /.*\b((?:src|platform|assets)\/[\w./-]+\.\w+(?::\d+)*)/.exec(frame) ?? []
  const [, name] = /^([\w.#$]+) \(/.exec(frame) ?? []
  return file ? [name ? `${name} ${file}` : file] : []
}
