import { useEffect, useReducer } from 'react'

/** Timers can't wait longer. */
const LONGEST_DELAY_MS = 2 ** 31 - 1

/** Draws the component again when this time has come: some things change although no snapshot says so. */
export function useRenderAt(time: number | null): void {
  const [renderings, renderAgain] = useReducer((count: number) => count + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a timer that was early is followed by another
  useEffect(() => {
    if (time === null) return
    const delay = Math.min(LONGEST_DELAY_MS, Math.max(1, time - Date.now()))
    const timer = setTimeout(renderAgain, delay)
    return () => clearTimeout(timer)
  }, [time, renderings])
}
