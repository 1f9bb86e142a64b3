import { useEffect, useState } from 'react'
import { useWindowEvent } from '../widgets/useWindowEvent'

/** Whoever came to the window has seen it all by then, and it should not go on at the cost of their battery. */
const PLAYING_TIME_MS = 24_000

/** A demonstration stands still while the user works in another application, or has left. */
export function useIsWatched(): boolean {
  const [isWatched, setIsWatched] = useState(() => document.hasFocus())
  useWindowEvent('focus', () => setIsWatched(true))
  useWindowEvent('blur', () => setIsWatched(document.hasFocus()))
  useEffect(() => {
    if (!isWatched) return
    const timer = setTimeout(() => setIsWatched(false), PLAYING_TIME_MS)
    return () => clearTimeout(timer)
  }, [isWatched])
  return isWatched
}
