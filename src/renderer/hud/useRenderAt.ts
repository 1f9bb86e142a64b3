import { useEffect, useReducer } from 'react'

/** The longest delay that `setTimeout` supports. */
const LONGEST_DELAY_MS = 2 ** 31 - 1

/** Renders the component again at a certain time, or never for `null`: for content that changes with time. */
export function useRenderAt(time: number | null): void {
  const [renderings, renderAgain] = useReducer((count: number) => count + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a timer that ends early is followed by another
  useEffect(() => {
    if (time === null) return
    const delay = Math.min(LONGEST_DELAY_MS, Math.max(1, time - Date.now()))
    const timer = setTimeout(renderAgain, delay)
    return () => clearTimeout(timer)
  }, [time, renderings])
}
