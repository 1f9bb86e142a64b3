/**
 * At most one run is under way and one waits. Who asks during a run gets the waiting one, so that everybody's
 * answer began after they asked. The first of them says with what it runs.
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
