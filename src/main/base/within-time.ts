/**
 * Gives the work a signal that is aborted when its time is over, or with `signal`. `AbortSignal.any` would lose the
 * time limit: Node 20 collects a time-out that nothing but a combined signal listens to.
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
