/**
 * At most one run is under way and one waits. Who asks during a run gets the waiting one, so that everybody's
 * answer began after they asked.
 */
export function singleFlight<Result>(run: () => Promise<Result>): () => Promise<Result> {
  let current: Promise<Result> | null = null
  let waiting: Promise<Result> | null = null

  const start = () => {
    waiting = null
    current = run()
    const end = () => {
      if (!waiting) current = null
    }
    current.then(end, end)
    return current
  }
  return () => {
    if (!current) return start()
    waiting ??= current.then(start, start)
    return waiting
  }
}
