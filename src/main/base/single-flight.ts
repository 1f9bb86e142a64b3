/**
 * Runs a function at most once at a time. All calls during a run share the next run, so that each result
 * comes from a run that began after the call. The next run gets the arguments of the first of these calls.
 */
export function singleFlight<Args extends unknown[], Result>(
  run: (...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result> {
  let current: Promise<Result> | null = null
  let waiting: Promise<Result> | null = null

  const start = (...args: Args) => {
    waiting = null
    current = run(...args)
    const end = () => {
      if (!waiting) current = null
    }
    current.then(end, end)
    return current
  }
  return (...args) => {
    if (!current) return start(...args)
    const next = () => start(...args)
    waiting ??= current.then(next, next)
    return waiting
  }
}
