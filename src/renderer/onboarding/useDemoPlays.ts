import { useEffect, useState } from 'react'
import { useWindowEvent } from '../widgets/useWindowEvent'

/** Demonstrations stop after this time: the user has seen them, and they would go on using the battery. */
const PLAYING_TIME_MS = 24_000

/** True while the window has the focus, for at most 24 seconds. Demonstrations play only then. */
export function useDemoPlays(): boolean {
  const [isPlaying, setPlaying] = useState(() => document.hasFocus())
  useWindowEvent('focus', () => setPlaying(true))
  useWindowEvent('blur', () => setPlaying(document.hasFocus()))
  useEffect(() => {
    if (!isPlaying) return
    const timer = setTimeout(() => setPlaying(false), PLAYING_TIME_MS)
    return () => clearTimeout(timer)
  }, [isPlaying])
  return isPlaying
}
