/*
 * Gives a component the time in milliseconds and renders it again each minute until it unmounts.
 */
import { useEffect, useState } from 'react'

const MINUTE_MS = 60_000

/** Returns the current time, updated every minute. */
export function useNow(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const update = () => setNow(Date.now())
    // Corrects the time taken at the first render without waiting a minute.
    update()
    const timer = setInterval(update, MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}
