import type { AudioLevels } from '#shared/dictation/records'

const POLL_PERIOD_MS = 67

type PageVisibility = Pick<Document, 'hidden' | 'addEventListener' | 'removeEventListener'>

/** Reads the sound level every 67 ms, one request at a time, while the page is visible, until stopped. */
export function pollLevels(
  read: () => Promise<AudioLevels>,
  onLevel: (level: number) => void,
  page: PageVisibility = document,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isReading = false
  let isStopped = false

  async function poll() {
    if (isReading || isStopped || page.hidden) return
    isReading = true
    const start = performance.now()
    try {
      const answer = await read()
      if (!isStopped && !answer.timedOut) onLevel(levelOf(answer))
    } catch (error) {
      if (!isStopped) console.warn('[nuv-renderer] levels fetch failed:', error)
    }
    isReading = false
    if (!isStopped) timer = setTimeout(poll, POLL_PERIOD_MS - (performance.now() - start))
  }

  function onVisibilityChange() {
    clearTimeout(timer)
    void poll()
  }

  page.addEventListener('visibilitychange', onVisibilityChange)
  void poll()
  return () => {
    isStopped = true
    clearTimeout(timer)
    page.removeEventListener('visibilitychange', onVisibilityChange)
  }
}

/** The sound level from 0 to 1. */
function levelOf({ peak, levels }: AudioLevels): number {
  const level = Number.isFinite(peak) ? peak! : (levels.at(-1) ?? 0)
  return Number.isFinite(level) ? Math.min(1, Math.max(0, level)) : 0
}
