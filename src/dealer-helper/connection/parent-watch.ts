const PROBE_INTERVAL_MS = 2_000

/** An application that crashes may leave its side of the connection open: whoever lives on without it is in the way. */
export function watchParent(pid: number, onGone: () => void): void {
  const timer = setInterval(() => {
    try {
      process.kill(pid, 0)
    } catch (error) {
      console.warn('[dealer-helper] parent process disappeared, quitting', error)
      clearInterval(timer)
      onGone()
    }
  }, PROBE_INTERVAL_MS)
  timer.unref()
}
