/** How long the back end wants its caller to wait; null when it doesn't say. */
export function retryAfterMs(details: unknown): number | null {
  if (typeof details !== 'object' || details === null || !('retry_after_sec' in details)) return null
  const seconds = details.retry_after_sec
  return typeof seconds === 'number' && Number.isFinite(seconds) && seconds > 0
    ? Math.round(seconds * 1000)
    : null
}
