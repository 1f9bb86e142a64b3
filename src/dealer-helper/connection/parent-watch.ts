const PROBE_INTERVAL_MS = 2_000

/**
 * Calls `onGone` once the application's process has ended. After a crash the socket to it may stay open, and
 * without this check the helper would run on unused.
 */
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
