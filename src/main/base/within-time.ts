/**
 * Runs work with a signal that is aborted when the time is over or when `signal` is. It doesn't use
 * `AbortSignal.any`, which would lose the time limit: Node 20 garbage-collects a timeout signal to which only
 * a combined signal listens.
 */
export async function withinTime<Result>(
  milliseconds: number,
  signal: AbortSignal,
  work: (end: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  const end = () => controller.abort()
  const timer = setTimeout(end, milliseconds)
  signal.addEventListener('abort', end)
  if (signal.aborted) end()
  try {
    return await work(controller.signal)
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', end)
  }
}
